#include "widgets/forms/formbuilder.h"

#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/forms/registry.h"

#include <QMetaProperty>
#include <QPalette>
#include <QSet>

namespace forms {
namespace {

// What every widget of a class has in common on a console panel.
std::vector<Setting> commonSettings(const QString& type) {
    if (type == "CLabelDisplay") return {{"textColor", theme::value}, {"backgroundColor", theme::well}};
    if (type == "CPopup") return {{"buttonTextColor", theme::value}, {"backgroundColor", theme::well}};
    return {};
}

// Controls that take their picture's size must have been given that size.
bool takesPicturesSize(const QString& type, const char* property) {
    static const QSet<QString> types{"COnOffButton",       "CPopup", "CDial", "CHADial",
                                     "StateDisplayWidget", "CMeter"};
    return types.contains(type) && qstrcmp(property, "meterBgndImage") != 0;
}

using Write = std::function<bool(QWidget&)>; // false when the property doesn't take the value

Write paletteColour(QPalette::ColorRole (QWidget::*role)() const, const QBrush& brush) {
    return [=](QWidget& widget) {
        QPalette colours = widget.palette();
        colours.setBrush((widget.*role)(), brush);
        widget.setPalette(colours);
        return true;
    };
}

// Empty when the class has no such property. Two names stand for the palette's roles.
Write writeOf(const QMetaObject& type, const char* name, const QVariant& value) {
    if (qstrcmp(name, "textColor") == 0)
        return paletteColour(&QWidget::foregroundRole, value.value<QColor>());
    if (qstrcmp(name, "backgroundColor") == 0)
        return paletteColour(&QWidget::backgroundRole, value.value<QColor>());
    const int index = type.indexOfProperty(name);
    if (index < 0) return {};
    return
        [property = type.property(index), value](QWidget& widget) { return property.write(&widget, value); };
}

QString replaced(QString text, const char* number, const char* code, const Repeat& repeat, int place) {
    if (!text.contains('%')) return text;
    const int firstCode = repeat.firstCode < 0 ? repeat.first - 1 : repeat.firstCode;
    return text.replace(number, QString::number(repeat.first + place))
        .replace(code, QString::asprintf("%02X", unsigned(firstCode + place)));
}

// One of a family, or of a group of rows: then a family within has its own number.
Row numbered(Row row, const Repeat& repeat, int place, const char* number = "%1", const char* code = "%X") {
    const auto give = [&](QString& text) { text = replaced(text, number, code, repeat, place); };
    for (QString* text : {&row.object, &row.parent, &row.address, &row.display}) give(*text);
    for (Image& image : row.pictures) give(image.name);
    for (Setting& setting : row.properties)
        if (setting.value.typeId() == QMetaType::QString)
            setting.value = replaced(setting.value.toString(), number, code, repeat, place);
    return row;
}

} // namespace

// The window carries its errors, where the test of all windows finds them.
void Ui::fail(const QString& error) {
    m_errors << error;
    if (m_window) m_window->setProperty("formErrors", m_errors);
}

void Ui::connect(const QString& from, const char* signal, const QString& to, const char* slot) {
    QWidget* sender = m_widgets.value(from);
    QWidget* receiver = m_widgets.value(to);
    if (!sender || !receiver || !QObject::connect(sender, signal, receiver, slot))
        fail(from + ": can't join " + (signal + 1) + " with " + to + "'s " + (slot + 1));
}

void Ui::showValue(const QString& control, const QString& display) {
    connect(control, SIGNAL(textualValueChange(QString)), display, SLOT(setText(QString)));
    connect(display, SIGNAL(valueChanged(double)), control, SLOT(acceptNum(double)));
    connect(control, SIGNAL(interrupted()), display, SLOT(endEntry()));
    if (QWidget* widget = m_widgets.value(display)) widget->setProperty("editable", true);
    auto* const label = qobject_cast<CLabelDisplay*>(m_widgets.value(display));
    if (label) label->setValues(dynamic_cast<RangeControl*>(m_widgets.value(control)));
}

std::vector<Row> expanded(const std::vector<Row>& rows) {
    std::vector<Row> all;
    for (const Row& row : rows) {
        if (row.repeat.count == 0) all.push_back(row);
        for (int i = 0; i < row.repeat.count; ++i) {
            Row one = numbered(row, row.repeat, i);
            one.rectangle.translate(row.repeat.step * i);
            one.repeat = {};
            all.push_back(std::move(one));
        }
    }
    return all;
}

std::vector<Row> repeated(const std::vector<Row>& group, const Repeat& repeat) {
    QSet<QString> inside;
    for (const Row& row : group) inside << row.object;
    std::vector<Row> all;
    for (int i = 0; i < repeat.count; ++i) {
        for (const Row& row : group) {
            const bool isFamily = row.repeat.count > 0;
            Row one = isFamily ? numbered(row, repeat, i, "%2", "%Y") : numbered(row, repeat, i);
            if (!inside.contains(row.parent)) one.rectangle.translate(repeat.step * i);
            all.push_back(std::move(one));
        }
    }
    return all;
}

// What the first widget of the row has shown to be right is only repeated for the others.
struct Stencil::Part {
    Row row;
    const Maker* make = nullptr;
    bool prepared = false;
    std::vector<std::pair<QString, Write>> writes; // each with what to say when it fails
    QStringList errors;

    void set(const QMetaObject& type, const char* property, const QVariant& value,
             const QString& missing = {}) {
        if (Write write = writeOf(type, property, value))
            writes.emplace_back(QString("no value for ") + property, std::move(write));
        else
            errors << (missing.isEmpty() ? QString("no property ") + property : missing);
    }

    void setPicture(const QMetaObject& type, const Image& image) {
        const art::Picture* picture = art::find(image.name);
        if (!picture) {
            errors << "unknown picture " + image.name;
            return;
        }
        if (takesPicturesSize(row.type, image.property) && picture->cell != row.rectangle.size())
            errors << QString("%1 is %2 x %3")
                          .arg(image.name)
                          .arg(picture->cell.width())
                          .arg(picture->cell.height());
        const QPixmap pixmap = art::pixmap(image.name);
        if (qstrcmp(image.property, "background") == 0 && type.indexOfProperty("background") < 0) {
            writes.emplace_back("", paletteColour(&QWidget::backgroundRole, pixmap));
            return;
        }
        // The counts come first: some controls cut their picture as soon as they get it.
        if (qstrcmp(image.property, "combinedImage") == 0 || qstrcmp(image.property, "thumbImage") == 0) {
            if (type.indexOfProperty("nSubImages") >= 0) set(type, "nSubImages", picture->rows);
            if (type.indexOfProperty("nImageCategories") >= 0)
                set(type, "nImageCategories", picture->columns);
        }
        set(type, image.property, pixmap, QString("no picture property ") + image.property);
    }

    void prepare(const QMetaObject& type) {
        prepared = true;
        for (const auto& [property, value] : commonSettings(row.type)) set(type, property, value);
        for (const Image& image : row.pictures) setPicture(type, image);
        for (const auto& [property, value] : row.properties) set(type, property, value);
        if (!row.address.isEmpty()) set(type, "namedAddress", row.address, "takes no address");
    }
};

Stencil::Stencil(const std::vector<Row>& rows)
    : parts(std::make_shared<std::vector<Part>>()) {
    for (Row& row : expanded(rows)) {
        const Maker* make = maker(row.type);
        parts->push_back({std::move(row), make});
    }
}

Ui Stencil::build(QWidget& window) const {
    Ui ui;
    ui.m_window = &window;
    window.setFont(theme::font());
    window.setFocusPolicy(Qt::ClickFocus); // or its first control would have the keys when it opens
    for (Part& part : *parts) {
        const Row& row = part.row;
        const auto fail = [&](const QString& error) { ui.fail(row.object + ": " + error); };
        QWidget* parent = row.parent.isEmpty() ? &window : ui.m_widgets.value(row.parent);
        if (!parent) {
            fail("unknown parent " + row.parent);
        } else if (!part.make) {
            fail("unknown class " + row.type);
        } else if (ui.m_widgets.contains(row.object)) {
            fail("there are two");
        } else {
            QWidget* widget = (*part.make)(parent, row.object.toLatin1().constData());
            widget->setObjectName(row.object);
            widget->setGeometry(row.rectangle);
            ui.m_widgets.insert(row.object, widget);
            if (!part.prepared) part.prepare(*widget->metaObject());
            for (const QString& error : part.errors) fail(error);
            for (const auto& [failure, write] : part.writes)
                if (!write(*widget)) fail(failure);
        }
    }
    for (const Part& part : *parts)
        if (!part.row.display.isEmpty()) ui.showValue(part.row.object, part.row.display);
    return ui;
}

} // namespace forms
