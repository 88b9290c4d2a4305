#include "widgets/controls/lists/listitem.h"

#include "widgets/artwork/theme.h"
#include "widgets/controls/lists/list.h"

#include <QPainter>

CListWidgeItem::CListWidgeItem(int number, CListWidge* list)
    : m_list(list)
    , m_number(number)
    , m_serial([] {
        static quint32 last = 0;
        return ++last;
    }()) {}

CListWidgeItem::~CListWidgeItem() = default;

const CListWidgeItem::Content& CListWidgeItem::content(int realColumn, bool selected) {
    const std::size_t index = 2 * std::size_t(realColumn) + selected;
    if (index >= m_contents.size()) m_contents.resize(index + 1);
    std::optional<Content>& content = m_contents[index];
    if (!content) {
        content.emplace();
        content->hasText = columnHasText(realColumn, 0);
        if (content->hasText)
            content->text = columnText(realColumn, false);
        else
            content->picture = columnPixmap(realColumn, selected);
    }
    return *content;
}

bool CListWidgeItem::showsData() {
    if (!m_showsData) m_showsData = isValid();
    return *m_showsData;
}

void CListWidgeItem::forgetContents() {
    m_showsData.reset();
    m_contents.clear();
}

void CListWidgeItem::paintCell(const CListWidge& list, QPainter& painter, int column, const QRect& cell,
                               bool selected) {
    const ListLook& look = list.look();
    const int line = look.lineThickness;
    // Entries with data stand out.
    const QColor& colour = selected ? look.selectedText : showsData() ? look.dataText : look.text;
    QRect part = cell;
    for (const ListColumns::SubColumn& sub : list.columns().subColumns(column, list.getExpanded())) {
        part.setWidth(sub.width);
        painter.fillRect(part.right() + 1 - line, part.top(), line, part.height(), look.verticalLines);
        painter.fillRect(part.left(), part.bottom() + 1 - line, part.width(), line, look.horizontalLines);
        if (!m_dummy && sub.width > 0) {
            const Content& content = this->content(sub.real, selected);
            if (content.hasText) {
                const QRect box = sub.centred ? part.adjusted(1, 0, -line - 1, -line)
                                              : part.adjusted(TextLeftMargin, 0, -line - 1, -line);
                theme::drawText(painter, box, content.text, colour, list.textSize(),
                                (sub.centred ? Qt::AlignHCenter : Qt::AlignLeft) | Qt::AlignVCenter);
            } else if (!content.picture.isNull()) {
                const int free = part.height() - line - int(content.picture.deviceIndependentSize().height());
                painter.drawPixmap(part.left(), part.top() + free / 2, content.picture);
            }
        }
        part.translate(sub.width, 0);
    }
    if (m_dragLocation != NoMark) paintDragMark(look, painter, column, cell);
}

void CListWidgeItem::paintDragMark(const ListLook& look, QPainter& painter, int column,
                                   const QRect& cell) const {
    const QColor& colour = look.dragMark;
    const int right = cell.right();
    if (m_dragLocation == Replace) {
        if (column != 0) return;
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(colour);
        painter.drawPolygon(QPolygon({QPoint(right - 5, cell.top() + 4), QPoint(right - 1, cell.center().y()),
                                      QPoint(right - 5, cell.bottom() - 4)}));
        painter.setRenderHint(QPainter::Antialiasing, false);
        return;
    }
    // The line between two rows, with a hook where it begins.
    const bool above = m_dragLocation == InsertAbove;
    const int edge = above ? cell.top() : cell.bottom() + 1 - look.lineThickness;
    if (column != 0) return painter.fillRect(cell.left(), edge, cell.width(), 1, colour);
    painter.setPen(QPen(colour, 2));
    painter.drawLine(right - 5, above ? edge + 5 : edge - 5, right, edge);
}
