#pragma once

#include <chrono>

// The computer sleeps for so long. Only those clocks go on that count it.
void sleepDeeply(std::chrono::nanoseconds time);
