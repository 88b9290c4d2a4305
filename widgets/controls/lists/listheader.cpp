#include "widgets/controls/lists/listheader.h"

#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/lists/list.h"

#include <QPainter>

ListHeader::ListHeader(CListWidge& list)
    : QHeaderView(Qt::Horizontal, &list)
    , m_list(list) {
    setSectionResizeMode(QHeaderView::Fixed);
    setSectionsMovable(false);
    setSectionsClickable(false);
    setStretchLastSection(false);
    setMinimumSectionSize(0);
}

QSize ListHeader::sizeHint() const {
    const int line = int(m_list.textSize() * 1.6);
    return {QHeaderView::sizeHint().width(), (m_list.columns().hasUpperTitles() ? 2 : 1) * line + 4};
}

void ListHeader::paintSection(QPainter* painter, const QRect& box, int column) const {
    const ListLook& look = m_list.look();
    painter->fillRect(box, look.titleGround);
    painter->fillRect(box.right(), box.top(), 1, box.height(), look.titleLines);
    painter->fillRect(box.left(), box.bottom(), box.width(), 1, look.titleLines);

    const bool twoLines = m_list.columns().hasUpperTitles();
    QRect part = box.adjusted(0, 1, 0, -1);
    const auto subColumns = m_list.columns().subColumns(column, m_list.getExpanded());
    const auto titleOf = [&](const ListColumns::SubColumn& sub, bool lower) {
        return m_list.getColumnText(column, sub.real - m_list.getRealColumn(column, 0), lower);
    };
    for (auto sub = subColumns.begin(); sub != subColumns.end(); part.translate(sub->width, 0), ++sub) {
        part.setWidth(sub->width);
        for (const bool lower : {false, true}) {
            const QString title = titleOf(*sub, lower);
            QRect line = part;
            // A title stands over all that have none of their own.
            for (auto next = sub + 1; next != subColumns.end() && titleOf(*next, lower).trimmed().isEmpty();
                 ++next)
                line.setWidth(line.width() + next->width);
            if (twoLines) line.setHeight(part.height() / 2);
            if (twoLines && lower) line.moveBottom(part.bottom());
            if (title.startsWith('@')) {
                const QPixmap picture = art::pixmap(title.mid(1));
                const int free = line.height() - int(picture.deviceIndependentSize().height());
                painter->drawPixmap(line.left(), line.top() + free / 2, picture);
            } else if (!title.trimmed().isEmpty()) {
                const QRect text =
                    sub->centred ? line : line.adjusted(CListWidgeItem::TextLeftMargin, 0, 0, 0);
                theme::drawText(*painter, text, title.trimmed(), look.titleText, m_list.textSize(),
                                (sub->centred ? Qt::AlignHCenter : Qt::AlignLeft) | Qt::AlignVCenter);
            }
        }
    }
}
