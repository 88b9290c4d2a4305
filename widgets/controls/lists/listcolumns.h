#pragma once

#include <QString>
#include <QStringList>

#include <vector>

// The columns of a library list, as its window describes them:
//  - ";" parts columns, ":" sub-columns, "?" what is shown while the list is narrow from what is shown while
//  it
//    is wide, and "," the upper from the lower line of a title;
//  - a width is a number of pixels; its decimal digit holds flags: 1 centred, 2 a divider follows.
//
// Rows know nothing of sub-columns: to them these are columns like others ("real columns").
class ListColumns {
public:
    struct SubColumn {
        int real;
        int width;
        bool centred;
    };

    void setTitles(const QString& titles);
    void setSizes(const QString& sizes);
    const QString& titles() const { return m_titleText; }
    const QString& sizes() const { return m_sizeText; }

    int count() const { return int(std::max(m_titles.size(), m_sizes.size())); }
    int width(int column, bool wide) const; // -1 without a size
    std::vector<SubColumn> subColumns(int column, bool wide) const;
    QString subWidths(int column) const { return m_sizes.value(column); }
    bool centred(int column, int subColumn) const { return flags(column, subColumn) & 1; }
    bool divided(int column) const { return flags(column, 0) & 2; }
    int realColumn(int column, int subColumn) const;

    QString title(int column, int subColumn, bool lower, bool wide) const;
    bool hasUpperTitles() const { return m_titleText.contains(','); }

private:
    int flags(int column, int subColumn) const;

    QString m_titleText, m_sizeText;
    QStringList m_titles, m_sizes;
};
