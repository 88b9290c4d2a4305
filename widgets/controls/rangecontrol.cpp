/*
 * Keeps a value within its limits and tells subclasses when either changes. Steps go through
 * stepBy, while typed words, Home and End go through choose; unless a subclass overrides them, all
 * end in setState, which clamps, stores and then calls the hooks.
 */
#include "widgets/controls/rangecontrol.h"

#include <Qt>

#include <algorithm>
#include <cstdint>
#include <limits>

// Limits of 5 and 3 become 5 and 5, since std::clamp needs them in order. No hook is called here,
// so a subclass sets up its own state.
RangeControl::RangeControl(int minimum, int maximum, int lineStep, int pageStep, int value)
    : m_minimum(minimum)
    , m_maximum(std::max(minimum, maximum))
    , m_lineStep(lineStep)
    , m_pageStep(pageStep)
    , m_value(std::clamp(value, m_minimum, m_maximum)) {}

void RangeControl::setState(int minimum, int maximum, int value) {
    maximum = std::max(minimum, maximum);
    value = std::clamp(value, minimum, maximum);
    // Compared before storing, and reported after all three are stored. If 0 to 99 with value 50
    // shrinks to 0 to 30, rangeChange already finds the value 30, and valueChange follows.
    const bool newRange = minimum != m_minimum || maximum != m_maximum;
    const bool newValue = value != m_value;
    m_minimum = minimum;
    m_maximum = maximum;
    m_value = value;
    if (newRange) rangeChange();
    if (newValue) valueChange();
}

NS_Utilities::NumberField RangeControl::numberField(const QString& shown) const {
    constexpr int words = 4; // at either end, beside the numbers
    // Looks inwards from an end for a text that reads as a number: if the minimum shows "OFF" and
    // the next value "1", the result is "1". Without such a text the end's own is used.
    const auto firstNumber = [&](int from, int step) {
        for (int n = 0; n < words && from + n * step >= m_minimum && from + n * step <= m_maximum; ++n)
            if (const QString text = textOf(from + n * step); NS_Utilities::readNumber(text)) return text;
        return textOf(from);
    };
    return {shown, firstNumber(m_minimum, 1), firstNumber(m_maximum, -1)};
}

bool RangeControl::acceptWord(const QString& word) {
    constexpr int most = 1 << 17; // samples of a delay; more has only what isn't bound
    // Subtracted in 64 bits, as the width of a full int range doesn't fit an int.
    if (std::int64_t(m_maximum) - m_minimum > most) return false;
    for (int value = m_minimum; value <= m_maximum; ++value) {
        if (textOf(value).compare(word, Qt::CaseInsensitive) != 0) continue;
        choose(value);
        return true;
    }
    return false;
}

bool RangeControl::takeKey(int key) {
    switch (key) {
    case Qt::Key_Right:
    case Qt::Key_Up:
        addLine();
        return true;
    case Qt::Key_Left:
    case Qt::Key_Down:
        subtractLine();
        return true;
    case Qt::Key_PageUp:
        addPage();
        return true;
    case Qt::Key_PageDown:
        subtractPage();
        return true;
    case Qt::Key_Home:
        choose(m_minimum);
        return true;
    case Qt::Key_End:
        choose(m_maximum);
        return true;
    default:
        return false;
    }
}

void RangeControl::stepBy(int step) {
    using Limits = std::numeric_limits<int>;
    // The sum is made in 64 bits, so that a step near the limits of int stops there instead of
    // wrapping round; setValue then applies the control's own limits.
    setValue(int(std::clamp<std::int64_t>(std::int64_t(m_value) + step, Limits::min(), Limits::max())));
}
