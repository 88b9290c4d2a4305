#pragma once

#include <memory>
#include <QHash>
#include <QRect>
#include <QStringList>
#include <QVariant>
#include <QWidget>
#include <stdexcept>
#include <vector>

// Console panels are written as rows, one for each widget or family of widgets, and built with a Stencil.
namespace forms {

struct Setting {
    const char* property;
    QVariant value;
};

// A picture property and the name of its picture. The builder sets nSubImages and nImageCategories from the
// catalogue, and the picture "background" as what shows behind the widget's children.
struct Image {
    const char* property;
    QString name;
};

// A family: `count` widgets numbered from `first`, each `step` from the one before. In the row's texts "%1"
// stands for the number and "%X" for the channel code of an address, two hexadecimal digits that count from 0
// with number 1, or from `firstCode`.
struct Repeat {
    int count = 0; // 0: a single widget, whose texts stay as they are
    QPoint step;
    int first = 1;
    int firstCode = -1;
};

struct Row {
    QString object;
    QString type;
    QString parent; // empty: the window
    QRect rectangle;
    std::vector<Image> pictures;
    std::vector<Setting> properties;
    QString address;
    Repeat repeat;
    QString display; // the CLabelDisplay that shows the control's value and takes numbers for it
};

// The widgets of a form by their object names.
class Ui {
public:
    // Everything in the rows that could not be done, one line each; empty for a sound form.
    QStringList errors() const { return m_errors; }

    template <class Widget = QWidget> Widget* get(const QString& object) const {
        auto* widget = dynamic_cast<Widget*>(m_widgets.value(object));
        if (!widget) throw std::logic_error("the form lacks " + object.toStdString());
        return widget;
    }
    template <class Widget = QWidget> Widget* get(const QString& family, int number) const {
        return get<Widget>(family.arg(number));
    }

    // Joins a signal and a slot of two widgets.
    void connect(const QString& from, const char* signal, const QString& to, const char* slot);
    // Lets a display show a dial's or fader's value, and take numbers for it.
    void showValue(const QString& control, const QString& display);

private:
    friend class Stencil;
    void fail(const QString& error);

    QWidget* m_window = nullptr;
    QHash<QString, QWidget*> m_widgets;
    QStringList m_errors;
};

// Rows prepared for being built many times, as for strips side by side.
class Stencil {
public:
    explicit Stencil(const std::vector<Row>& rows);

    // Creates the rows' widgets in their order. Rows that fail are left out and named in errors().
    Ui build(QWidget& window) const;

private:
    struct Part;
    std::shared_ptr<std::vector<Part>> parts;
};

// The rows with every family written out.
std::vector<Row> expanded(const std::vector<Row>& rows);

// A group of rows as a family, as for channels side by side. What stands inside the group moves with it. A
// family in the group has its own "%1" and "%X", and finds the group's in "%2" and "%Y".
std::vector<Row> repeated(const std::vector<Row>& group, const Repeat& repeat);

} // namespace forms
