#include "widgets/forms/formbuilder.h"

#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"

#include <QMetaProperty>
#include <QPalette>

namespace forms {
namespace {

// What every widget of a class has in common on a console panel.
std::vector<Setting> commonSettings(const QString& type) {
    if (type == "CDial" || type == "CHADial" || type == "CFader") return {{"focusPolicy", Qt::ClickFocus}};
    if (type == "COnOffButton") return {{"focusPolicy", Qt::NoFocus}};
    if (type == "CLabelDisplay") return {{"textColor", theme::value}, {"backgroundColor", theme::well}};
    if (type == "CPopup") return {{"buttonTextColor", theme::value}, {"backgroundColor", theme::well}};
    return {};
}

bool hasProperty(const QWidget& widget, const char* name) {
    return widget.metaObject()->indexOfProperty(name) >= 0;
}

bool setProperty(QWidget& widget, const char* name, const QVariant& value) {
    const QMetaObject* type = widget.metaObject();
    const int index = type->indexOfProperty(name);
    return index >= 0 && type->property(index).write(&widget, value);
}

void setPaletteColour(QWidget& widget, QPalette::ColorRole role, const QBrush& brush) {
    QPalette colours = widget.palette();
    colours.setBrush(role, brush);
    widget.setPalette(colours);
}

// Two settings stand for the palette's roles, which have no properties of their own.
bool apply(QWidget& widget, const Setting& setting) {
    if (qstrcmp(setting.property, "textColor") == 0) {
        setPaletteColour(widget, widget.foregroundRole(), setting.value.value<QColor>());
        return true;
    }
    if (qstrcmp(setting.property, "backgroundColor") == 0) {
        setPaletteColour(widget, widget.backgroundRole(), setting.value.value<QColor>());
        return true;
    }
    return setProperty(widget, setting.property, setting.value);
}

// An empty text, or what went wrong.
QString apply(QWidget& widget, const Image& image) {
    const art::Picture* picture = art::find(image.name);
    if (!picture) return "unknown picture " + image.name;
    const QPixmap pixmap = art::pixmap(image.name);
    if (!hasProperty(widget, image.property) && qstrcmp(image.property, "background") == 0) {
        setPaletteColour(widget, widget.backgroundRole(), pixmap);
        return {};
    }
    // The counts come first: some controls cut their picture as soon as they get it.
    if (qstrcmp(image.property, "combinedImage") == 0 || qstrcmp(image.property, "thumbImage") == 0) {
        setProperty(widget, "nSubImages", picture->rows);
        setProperty(widget, "nImageCategories", picture->columns);
    }
    return setProperty(widget, image.property, pixmap) ? QString()
                                                       : QString("no picture property ") + image.property;
}

QStringList configure(QWidget& widget, const Row& row) {
    QStringList errors;
    for (const Setting& setting : commonSettings(row.type))
        if (!apply(widget, setting)) errors << QString("no property ") + setting.property;
    for (const Image& image : row.pictures)
        if (const QString error = apply(widget, image); !error.isEmpty()) errors << error;
    for (const Setting& setting : row.properties)
        if (!apply(widget, setting)) errors << QString("no property ") + setting.property;
    if (!row.address.isEmpty() && !setProperty(widget, "namedAddress", row.address))
        errors << "takes no address";
    return errors;
}

QString numbered(const QString& text, int number) {
    return text.contains("%1") ? QString(text).replace("%1", QString::number(number)) : text;
}

} // namespace

void Ui::connect(const QString& from, const char* signal, const QString& to, const char* slot) {
    QWidget* sender = m_widgets.value(from);
    QWidget* receiver = m_widgets.value(to);
    if (!sender || !receiver || !QObject::connect(sender, signal, receiver, slot))
        m_errors << from + ": can't join " + (signal + 1) + " with " + to + "'s " + (slot + 1);
}

void Ui::showValue(const QString& control, const QString& display, Joint joint) {
    connect(control, SIGNAL(textualValueChange(QString)), display, SLOT(setText(QString)));
    if (joint == Joint::textAndNumber)
        connect(display, SIGNAL(valueChanged(double)), control, SLOT(acceptNum(double)));
}

std::vector<Row> expanded(const std::vector<Row>& rows) {
    std::vector<Row> all;
    for (const Row& row : rows) {
        for (int i = 0; i < row.repeat.count; ++i) {
            Row one = row;
            const int number = row.repeat.first + i;
            for (QString* text : {&one.object, &one.parent, &one.address}) *text = numbered(*text, number);
            for (Image& image : one.pictures) image.name = numbered(image.name, number);
            one.rectangle.translate(row.repeat.step * i);
            one.repeat = {};
            all.push_back(std::move(one));
        }
    }
    return all;
}

Ui buildForm(QWidget& window, const std::vector<Row>& rows) {
    Ui ui;
    window.setFont(theme::font());
    window.setFocusPolicy(Qt::ClickFocus); // or its first control would have the keys when it opens
    for (const Row& row : expanded(rows)) {
        const auto fail = [&](const QString& error) { ui.m_errors << row.object + ": " + error; };
        QWidget* parent = row.parent.isEmpty() ? &window : ui.m_widgets.value(row.parent);
        const Maker* make = maker(row.type);
        if (!parent) {
            fail("unknown parent " + row.parent);
        } else if (!make) {
            fail("unknown class " + row.type);
        } else if (ui.m_widgets.contains(row.object)) {
            fail("there are two");
        } else {
            QWidget* widget = (*make)(parent, row.object.toLatin1().constData());
            widget->setObjectName(row.object);
            widget->setGeometry(row.rectangle);
            ui.m_widgets.insert(row.object, widget);
            for (const QString& error : configure(*widget, row)) fail(error);
        }
    }
    return ui;
}

} // namespace forms
