#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QPixmap>
#include <QWidget>

#include <map>

// -- an interface for others: nothing in this program uses what follows --

// A column of items, lit one by one by the bits of the parameter and of up to four more, which xtraInfo
// names.
class CStateDisplayMulti : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap pixImgOnList READ getImgOnList WRITE setImgOnList)
    Q_PROPERTY(QPixmap pixImgOffList READ getImgOffList WRITE setImgOffList)
    Q_PROPERTY(int iTtlNumber READ getTtlNumber WRITE setTtlNumber)
    Q_PROPERTY(QString strItemGroups READ getItemGroups WRITE setItemGroups)
    Q_PROPERTY(QString strItemStarts READ getItemStarts WRITE setItemStarts)
    Q_PROPERTY(int iImageHeight READ getImageHeight WRITE setImageHeight)
    Q_PROPERTY(QString xtraInfo READ xtraInfo WRITE setXtraInfo)

public:
    explicit CStateDisplayMulti(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& getImgOnList() const { return m_on; }
    const QPixmap& getImgOffList() const { return m_off; }
    int getTtlNumber() const { return m_count; }
    const QString& getItemGroups() const { return m_groups; }
    const QString& getItemStarts() const { return m_starts; }
    int getImageHeight() const { return m_itemHeight; }
    const QString& xtraInfo() const { return m_xtraInfo; }

public Q_SLOTS:
    void setImgOnList(const QPixmap& picture) { resizeWith(*this, m_on, picture); }
    void setImgOffList(const QPixmap& picture) { resizeWith(*this, m_off, picture); }
    void setTtlNumber(int count) { paintWith(*this, m_count, count); }
    // The items that begin a group, and where in the picture each group begins; both separated by ";".
    void setItemGroups(const QString& items) { paintWith(*this, m_groups, items); }
    void setItemStarts(const QString& tops) { paintWith(*this, m_starts, tops); }
    void setImageHeight(int height) { paintWith(*this, m_itemHeight, height); }
    void setXtraInfo(const QString& namedAddress);

protected:
    std::vector<Address> observed() const override;
    void connectMemAPI() override;
    void showValue(int value, bool force) override;
    void paintEvent(QPaintEvent*) override;

private:
    std::map<int, int> sortGroups() const;
    bool isLit(int item) const;
    int sourceValue(std::size_t variant) const;

    QPixmap m_on;
    QPixmap m_off;
    int m_count = 0;
    int m_itemHeight = 0;
    QString m_groups;
    QString m_starts;
    QString m_xtraInfo;
    TAddressResolution m_more;
};
