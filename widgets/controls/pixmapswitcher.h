#pragma once

#include "widgets/controls/paintwith.h"

#include <QLabel>

// A label that shows one row of a picture. As a row of tabs it changes to the one that is pressed.
class CPixmapSwitcher : public QLabel {
    Q_OBJECT
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(int nImageCategories READ nImageCategories WRITE setnImageCategories)
    Q_PROPERTY(bool usesPalleteBitmap READ usesPalleteBitmap WRITE setUsesPalleteBitmap)
    Q_PROPERTY(bool tabbed READ tabbed WRITE setTabbed)
    Q_PROPERTY(QRect tabArea READ tabArea WRITE setTabArea)

public:
    explicit CPixmapSwitcher(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& combinedImage() const { return m_strip.picture(); }
    int nSubImages() const { return m_strip.rows(); }
    int nImageCategories() const { return m_strip.columns(); }
    bool usesPalleteBitmap() const { return m_usesPalette; }
    bool tabbed() const { return m_tabbed; }
    QRect tabArea() const { return m_tabArea; }

    // -- an interface for others: nothing in this program calls these --
    int getCurrentImageID() const { return m_current; }

public Q_SLOTS:
    void setCombinedImage(const QPixmap& picture) {
        resizeWith(*this, m_strip, m_strip.withPicture(picture));
    }
    void setnSubImages(int rows) { resizeWith(*this, m_strip, m_strip.withRows(rows)); }
    void setnImageCategories(int columns) { resizeWith(*this, m_strip, m_strip.withColumns(columns)); }
    void setUsesPalleteBitmap(bool on) { m_usesPalette = on; } // only kept: both ways look alike
    void setTabbed(bool on) { m_tabbed = on; }
    void setTabArea(const QRect& area) { m_tabArea = area; }
    void setCurrentImage(int row);
    void toggleImage() { setCurrentImage(m_current + 1 < m_strip.rows() ? m_current + 1 : 0); }

    // -- an interface for others: nothing in this program calls these --
    void toggleVisible() { setVisible(isHidden()); }

Q_SIGNALS:
    void indexChanged(int row);

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    PictureStrip m_strip;
    int m_current = 0;
    bool m_usesPalette = false;
    bool m_tabbed = false;
    QRect m_tabArea;
};
