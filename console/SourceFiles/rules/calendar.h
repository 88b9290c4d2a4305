#pragma once

#include <algorithm>

// Dates count the years from 2000, and months and days from 0.
constexpr int lastDayOfMonth(int year, int month) {
    constexpr int lastDays[] = {30, 27, 30, 29, 30, 29, 30, 30, 29, 30, 29, 30};
    constexpr int firstYear = 2000, february = 1;
    year += firstYear;
    const bool leap = (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
    return lastDays[std::clamp(month, 0, 11)] + (leap && month == february);
}
