#pragma once

#include "widgets/controls/paintwith.h"

#include <QStringList>
#include <QTabWidget>
#include <QWidget>

class CMWTabWidget;

// The row of flat tabs on top of a CMWTabWidget.
class CMWTabBar : public QWidget {
    Q_OBJECT

public:
    explicit CMWTabBar(CMWTabWidget& owner);

    QStringList titles;
    int tabWidth = 130;

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    CMWTabWidget& m_owner;
};

// Tabs over a framed page. The pages are a QStackedWidget that the window puts inside and connects to
// tabChanged(). The widget can hold its place in the corner of its parent, and the pages theirs in it.
class CMWTabWidget : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QString titleString READ titleString WRITE setTitleString)
    Q_PROPERTY(int tabWidth READ tabWidth WRITE setTabWidth)
    Q_PROPERTY(QColor enblFontColor READ enblFontColor WRITE setEnblFontColor)
    Q_PROPERTY(QColor disablFontColor READ disablFontColor WRITE setDisablFontColor)
    Q_PROPERTY(bool anchor READ anchor WRITE setAnchor)
    Q_PROPERTY(int anchorMarginRight READ anchorMarginRight WRITE setAnchorMarginRight)
    Q_PROPERTY(int anchorMarginBottom READ anchorMarginBottom WRITE setAnchorMarginBottom)
    Q_PROPERTY(bool widgetStackAnchor READ widgetStackAnchor WRITE setWidgetStackAnchor)
    Q_PROPERTY(int widgetStackMarginRight READ widgetStackMarginRight WRITE setWidgetStackMarginRight)
    Q_PROPERTY(int widgetStackMarginBottom READ widgetStackMarginBottom WRITE setWidgetStackMarginBottom)
    Q_PROPERTY(QColor tabBGColour READ tabBGColour WRITE setTabBGColour)
    Q_PROPERTY(QColor disablTabColor READ disablTabColor WRITE setDisablTabColor)

public:
    explicit CMWTabWidget(QWidget* parent = nullptr, const char* name = nullptr);

    const QString& titleString() const { return m_titles; }
    int tabWidth() const { return m_bar.tabWidth; }
    QColor enblFontColor() const { return m_enabledFont; }
    QColor disablFontColor() const { return m_disabledFont; }
    bool anchor() const { return m_anchor; }
    int anchorMarginRight() const { return m_marginRight; }
    int anchorMarginBottom() const { return m_marginBottom; }
    bool widgetStackAnchor() const { return m_stackAnchor; }
    int widgetStackMarginRight() const { return m_stackMarginRight; }
    int widgetStackMarginBottom() const { return m_stackMarginBottom; }
    QColor tabBGColour() const { return m_ground; }
    QColor disablTabColor() const { return m_disabledTab; }

    int tabId() const { return m_current; }
    void resizeToAncher();

    // The tabs, separated by ";".
    virtual void setTitleString(const QString& titles);
    virtual void setTabWidth(int width);
    virtual void setEnblFontColor(const QColor& colour) { paintWith(*this, m_enabledFont, colour); }
    virtual void setDisablFontColor(const QColor& colour) { paintWith(*this, m_disabledFont, colour); }
    virtual void setAnchor(bool on) { placeWith(m_anchor, on, &CMWTabWidget::resizeToAncher); }
    virtual void setAnchorMarginRight(int margin) {
        placeWith(m_marginRight, margin, &CMWTabWidget::resizeToAncher);
    }
    virtual void setAnchorMarginBottom(int margin) {
        placeWith(m_marginBottom, margin, &CMWTabWidget::resizeToAncher);
    }
    virtual void setWidgetStackAnchor(bool on) { placeWith(m_stackAnchor, on, &CMWTabWidget::placeContents); }
    virtual void setWidgetStackMarginRight(int margin) {
        placeWith(m_stackMarginRight, margin, &CMWTabWidget::placeContents);
    }
    virtual void setWidgetStackMarginBottom(int margin) {
        placeWith(m_stackMarginBottom, margin, &CMWTabWidget::placeContents);
    }
    void setTabBGColour(const QColor& colour) { paintWith(*this, m_ground, colour); }
    virtual void setDisablTabColor(const QColor& colour) { paintWith(*this, m_disabledTab, colour); }

    // -- an interface for others: nothing in this program calls these --
    // For receivers of aboutToShow(): the tab stays as it is.
    void cancelAboutToShow() { m_cancelled = true; }

public Q_SLOTS:
    void changeTab(int index);

Q_SIGNALS:
    void aboutToShow(int index);
    void tabChanged(int index);

protected:
    void paintEvent(QPaintEvent*) override;
    // The first tab is reported then, unless another was chosen before.
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    template <class Value> void placeWith(Value& part, Value value, void (CMWTabWidget::*place)()) {
        part = value;
        (this->*place)();
    }
    void placeContents();

    CMWTabBar m_bar{*this};
    QString m_titles;
    int m_current = -1;
    bool m_cancelled = false;
    bool m_anchor = false;
    bool m_stackAnchor = false;
    int m_marginRight = 10, m_marginBottom = 10;
    int m_stackMarginRight = 10, m_stackMarginBottom = 10;
    QColor m_enabledFont;
    QColor m_disabledFont;
    QColor m_ground{67, 68, 78};
    QColor m_disabledTab{49, 48, 49};
};

// -- an interface for others: nothing in this program uses what follows --

class CTabWidget : public QTabWidget {
    Q_OBJECT

public:
    using QTabWidget::QTabWidget;

    QTabBar* getTabBar() const { return tabBar(); }
};
