#pragma once

#include <QHeaderView>

class CListWidge;

// The flat header of a library list: titles of one or two lines, or pictures, over each sub-column.
class ListHeader : public QHeaderView {
public:
    explicit ListHeader(CListWidge& list);

    QSize sizeHint() const override;

protected:
    void paintSection(QPainter* painter, const QRect& box, int column) const override;

private:
    CListWidge& m_list;
};
