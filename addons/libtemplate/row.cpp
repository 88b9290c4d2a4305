#include "addons/libtemplate/row.h"

#include "addons/libtemplate/cells.h"
#include "addons/libtemplate/entryplate.h"
#include "addons/libtemplate/file.h"
#include "memapi/imemapi.h"
#include "utilities/entryquestion.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/lists/list.h"

#include <QPainter>

using library::Cell;
using library::cellOf;

CLibTemplateListItem::CLibTemplateListItem(int number, CListWidge* list, const library::Side& side)
    : CListWidgeItem(number, list)
    , m_side(side) {
    setLibIndex(number);
    // The console's initial data is no entry of its own.
    if (side.kind.number == kOutputChannelLibrary && number == 0) setDragEnabled(false);
}

// ---- The entry

void CLibTemplateListItem::setLibIndex(int number) {
    if (!m_side.file) m_entry = Held(m_side.memory, Marks::ofEntries(m_side.kind.number), number);
}

Held CLibTemplateListItem::contents() const {
    return m_side.file ? Held() : Held(m_side.memory, Marks::ofEntries(m_side.kind.number), getLibIndex());
}

// The memory may have been built anew since the last time.
QObject* CLibTemplateListItem::object() const {
    QObject* found = nullptr;
    if (const int number = getLibIndex(); number >= 0)
        m_side.memory.MAPI_libraryInfo(m_side.kind.number, number, &found, nullptr, m_side.file != nullptr,
                                       0);
    return found;
}

QVariant CLibTemplateListItem::value(const char* property) const {
    const QObject* const entry = object();
    return entry ? entry->property(property) : QVariant();
}

QString CLibTemplateListItem::write(const char* property, const QVariant& value) {
    const MemLocker lock(m_side.memory); // or it might go elsewhere meanwhile
    const int number = getLibIndex();
    QObject* const entry = object();
    if (!entry) return kEntryIsGone;
    entry->setProperty(property, value);
    if (getLibIndex() < 0) setLibIndex(number); // the user himself has cleared it
    return entry->property("lib_recallstoreerr").toString();
}

QString CLibTemplateListItem::change(const char* property, const QVariant& changed) {
    const QString error = write(property, changed);
    if (error.isEmpty()) markChanged();
    return error;
}

QString CLibTemplateListItem::command(const char* property) { return change(property, listView()->subId()); }

void CLibTemplateListItem::edit(const char* property, const QVariant& changed) {
    const QString error = change(property, changed);
    if (!error.isEmpty()) UserDialogs::current().fail(listView(), "Error", error);
}

void CLibTemplateListItem::markChanged() {
    if (m_side.file) m_side.file->DSL_setDocumentDirty(true);
}

bool CLibTemplateListItem::getBuffer(QByteArray& record) const {
    record = value("lib_buffer").toByteArray();
    return !record.isNull();
}

void CLibTemplateListItem::undo() {
    if (hasUndo()) write("lib_undo", 1);
}

void CLibTemplateListItem::clearUndo() {
    write("lib_clear_undo", 1); // also a step that is dark now, and might not stay so
}

// ---- Its cells

bool CLibTemplateListItem::columnHasText(int column, int) const {
    const Cell* const cell = cellOf(m_side.kind, column);
    return cell && cell->text;
}

QString CLibTemplateListItem::columnText(int column, bool) const {
    const Cell* const cell = cellOf(m_side.kind, column);
    return cell && cell->text ? cell->text(*this) : QString();
}

QPixmap CLibTemplateListItem::columnPixmap(int column, int selected) const {
    const Cell* const cell = cellOf(m_side.kind, column);
    return cell && cell->picture ? library::markPicture(cell->picture(*this), selected) : QPixmap();
}

bool CLibTemplateListItem::takesText(int column) const {
    const Cell* const cell = cellOf(m_side.kind, column);
    return cell && cell->textProperty;
}

void CLibTemplateListItem::setColumnText(int column, const QString& text) {
    const Cell* const cell = cellOf(m_side.kind, column);
    if (cell && cell->textProperty) edit(cell->textProperty, text);
}

bool CLibTemplateListItem::clicked(CListWidge& list, int column, const QPoint& point, bool twice) {
    if (!isValid()) return false;
    QRect place = list.visualRect(list.model()->index(list.position(this), column));
    const int x = list.viewport()->mapFromGlobal(point).x();
    for (const ListColumns::SubColumn& part : list.columns().subColumns(column, list.getExpanded())) {
        const QRect at(place.left(), place.top(), part.width, place.height());
        place.setLeft(at.right() + 1);
        if (x < at.left() || x > at.right()) continue;
        const Cell* const cell = cellOf(m_side.kind, part.real);
        const QPoint corner = list.viewport()->mapTo(&list, at.topLeft());
        const QPointer<CListWidge> alive(&list);
        const bool acts = cell && cell->clicked && (cell->textProperty || !list.onlySelects());
        const bool changed = acts && cell->clicked(*this, {list, part.real, QRect(corner, at.size()), twice});
        if (changed && alive) markChanged();
        return changed;
    }
    return false;
}

// ---- Its looks

// The entry that sounds has its number on a sign that points at it, and says when it has been edited. This is
// told by shape, apart from the light ground of selected rows.
void CLibTemplateListItem::paintCell(const CListWidge& list, QPainter& painter, int column, const QRect& cell,
                                     bool selected) {
    CListWidgeItem::paintCell(list, painter, column, cell, selected);
    if (column > 1 || m_side.current.entry != getLibIndex()) return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(selected ? QPen(theme::darkLegend, 1) : Qt::NoPen);
    if (column == 0) {
        const QRectF box = QRectF(cell).adjusted(1, 1.5, -1, -2.5);
        const qreal tip = 6;
        drawSign(painter, box, tip);
        theme::drawText(painter, box.adjusted(0, 0, -tip + 1, 0), columnText(0, false), theme::darkLegend,
                        list.textSize());
    } else if (m_side.current.edited) {
        const QRectF box(cell.right() - 42, cell.top() + 4, 40, cell.height() - 9);
        painter.setBrush(theme::cue);
        painter.drawRoundedRect(box, theme::radius, theme::radius);
        theme::drawText(painter, box, "EDITED", theme::darkLegend, 9);
    }
    painter.restore();
}
