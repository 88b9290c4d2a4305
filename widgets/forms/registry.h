#pragma once

#include <functional>
#include <QString>
#include <QWidget>
#include <type_traits>

// The classes that forms may name. A control joins with one line at the end of its source file:
//     FORM_CLASS(CDial)
namespace forms {

using Maker = std::function<QWidget*(QWidget* parent, const char* object)>;

bool join(const QString& type, Maker maker);
const Maker* maker(const QString& type);

template <class Widget> Maker makerOf() {
    return [](QWidget* parent, const char* object) -> QWidget* {
        if constexpr (std::is_constructible_v<Widget, QWidget*, const char*>) {
            return new Widget(parent, object);
        } else {
            return new Widget(parent);
        }
    };
}

} // namespace forms

#define FORM_CLASS(type) static const bool joined_##type = forms::join(#type, forms::makerOf<type>());
