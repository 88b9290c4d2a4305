#pragma once

#include <QWidget>

// The green sign of the entry that sounds. It points to the right.
void drawSign(QPainter& painter, const QRectF& box, qreal tip);

// An entry in figures that are read from across the stage: the one that sounds on a green sign, the one that
// the keys will act on like a selected row.
class EntryPlate : public QWidget {
public:
    enum Role { Current, Chosen };

    EntryPlate(Role role, QWidget* parent, const char* name);

    struct Text {
        QString caption;
        QString number;
        QString title;
        QString remark;     // on a label of its own
        QString place = {}; // that the keys store from and recall into
        bool operator==(const Text&) const = default;
    };
    void show(const Text& text);
    const Text& shown() const { return m_text; }
    using QWidget::show;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    const Role m_role;
    Text m_text;
};
