/*
 * Checks that the text a field shows can be typed back into it with the same result. fieldsIn
 * pairs a control with the place that shows and edits its value; faultsOfTyping steps through that
 * control's range and gathers a line for each mismatch. The set of known kinds belongs to the
 * caller, so one kind isn't tried again in a later window.
 */
#pragma once

#include "tests/events.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/textslider.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QTest>

#include <set>

// A control, and where its value is typed: in itself or in the label beside it.
struct TypedField {
    // References only: the window that holds both widgets has to outlive the struct.
    RangeControl& control;
    QWidget& place;

    QString shown() const {
        // Whatever isn't a CTextSlider is cast to CLabelDisplay unchecked, so place has to be one
        // of the two.
        const auto* const slider = qobject_cast<const CTextSlider*>(&place);
        return slider ? slider->valueText() : static_cast<const CLabelDisplay&>(place).text();
    }
    // False when the field stays open.
    bool type(const QString& text) const {
        QTest::mouseDClick(&place, Qt::LeftButton);
        auto* const edit = place.findChild<QLineEdit*>();
        if (!edit) return false;
        edit->setText(text);
        QTest::keyClick(edit, Qt::Key_Return);
        // Read before Escape is sent, as that key could hide a field which refused the text.
        const bool isTaken = edit->isHidden();
        QTest::keyClick(edit, Qt::Key_Escape);
        return isTaken;
    }
    bool follows(int value) const {
        // Compared with the value the control reports afterwards, so a value it adjusts is no
        // mismatch.
        control.setValue(value);
        return shown() == control.textOf(control.value());
    }
};

// A field of each kind, unless that kind is known already.
inline std::vector<TypedField> fieldsIn(QWidget& window, std::set<QString>& known) {
    std::vector<TypedField> fields;
    for (auto* const widget : window.findChildren<QWidget*>()) {
        auto* const control = dynamic_cast<RangeControl*>(widget);
        const auto* const bound = dynamic_cast<MemoryControl*>(widget);
        // A range of one value is left out: no change could show there.
        if (!control || !bound || !bound->memAPIReady() || control->minValue() == control->maxValue())
            continue;
        const int lowest = control->minValue(), highest = control->maxValue();
        // Class, range and the texts at both ends make the key, so equal ranges with different
        // units count as two kinds.
        const QString kind = QString("%1 %2 %3 %4 %5")
                                 .arg(widget->metaObject()->className())
                                 .arg(lowest)
                                 .arg(highest)
                                 .arg(control->textOf(lowest), control->textOf(highest));
        if (known.contains(kind)) continue;
        // The control itself is asked first, then the labels; the first place that follows wins.
        QWidgetList places{widget};
        for (auto* const label : window.findChildren<CLabelDisplay*>()) places << label;
        for (QWidget* const place : places) {
            if (!place->property("editable").toBool()) continue;
            const TypedField field{*control, *place};
            // A label that happens to show the lowest text passes the first check and fails at the
            // highest.
            if (!field.follows(lowest) || !field.follows(highest) || !field.follows(lowest)) continue;
            known.insert(kind);
            fields.push_back(field);
            break;
        }
    }
    return fields;
}

// A field's text can be typed into it again, wherever the field stands meanwhile; without its unit, too,
// where that is shown, and in hertz. Tries at most so many values of a range.
inline std::string faultsOfTyping(QWidget& window, std::set<QString>& known, int most = 150) {
    QStringList faults;
    // "1.5 kHz" gives "1.5" and "kHz"; "Off" doesn't match.
    static const QRegularExpression number(R"(^([-+]?[\d.]+) ?(\D*)$)");
    for (const TypedField& field : fieldsIn(window, known)) {
        RangeControl& control = field.control;
        const int lowest = control.minValue(), highest = control.maxValue();
        // For 0 to 127 the division 127 / 150 gives 0; without the lower bound of 1 the loop would
        // never advance.
        const int step = std::max((highest - lowest) / most, 1);
        control.setValue(highest); // some texts depend on other parameters, too
        settle();
        QString before;
        for (int value = lowest; value <= highest; value += step) {
            control.setValue(value);
            const QString text = field.shown();
            const auto comesBack = [&](const QString& typed, const QString& from) {
                if (field.type(typed) && field.shown() == text) return;
                faults << QString("%1: \"%2\" over \"%3\" gives \"%4\", not \"%5\"")
                              .arg(field.place.objectName(), typed, from, field.shown(), text);
            };
            const auto now = number.match(text), then = number.match(before);
            if (now.hasMatch() && now.captured(2) == then.captured(2)) {
                control.setValue(value - step);
                const QString bare = now.captured(1);
                // "1.5 kHz" is typed as "1500", since a bare number counts as hertz here.
                const bool isInThousands = now.captured(2) == "kHz";
                comesBack(isInThousands ? QString::number(1000 * bare.toDouble()) : bare, before);
            }
            for (const int other : {lowest, highest}) {
                control.setValue(other);
                // Over an equal text the check would pass even if typing did nothing.
                if (field.shown() != text) comesBack(text, field.shown());
            }
            before = text;
        }
    }
    return faults.mid(0, 20).join('\n').toStdString();
}
