#pragma once

#include "widgets/artwork/picturestrip.h"
#include "widgets/graphs/metercontrol.h"

#include <QWidget>

#include <span>

// A meter with a picture for each level. The levels at which the next one is shown come from a table of the
// memory or from a list. The picture may hold several sets ("categories").
class CPixmapMeter : public QWidget, public MeterControl {
    Q_OBJECT
    METER_CONTROL
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(SubDirection subDirection READ subDirection WRITE setSubDirection)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(int nImageCategories READ nImageCategories WRITE setnImageCategories)
    Q_PROPERTY(QString boundList READ boundList WRITE setBoundList)
    Q_PROPERTY(int meterTableId READ meterTableId WRITE setMeterTableId)

public:
    // Whether the levels of a set lie under or beside each other.
    enum SubDirection { ColImages, RowImages };
    Q_ENUM(SubDirection)

    explicit CPixmapMeter(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& combinedImage() const { return m_strip.picture(); }
    SubDirection subDirection() const { return m_direction; }
    const QString& boundList() const { return m_boundList; }
    int meterTableId() const { return m_tableId; }
    int nSubImages() const { return m_steps; }
    int nImageCategories() const { return m_categories; }
    int currentStep() const { return m_current; }

    void connectMemAPI() override;

public Q_SLOTS:
    void setCombinedImage(const QPixmap& picture);
    void setSubDirection(SubDirection direction);
    void setnSubImages(int count);
    void setnImageCategories(int count);
    // Hexadecimal numbers between semicolons.
    void setBoundList(const QString& list);
    // Takes effect with the next connection.
    void setMeterTableId(int table) { m_tableId = table; }
    void setCurrentImage(int category);

protected:
    void showLevels(const Levels& levels) override;
    void paintEvent(QPaintEvent*) override;

private:
    void cutPicture();
    void adjustParams();
    int meterLevelIndex(int level) const;
    void showStep(int step);

    PictureStrip m_strip;
    SubDirection m_direction = ColImages;
    int m_steps = 1;
    int m_categories = 1;
    int m_current = 0;
    int m_category = 0;
    int m_tableId = 0;
    std::span<const unsigned short> m_table;
    QString m_boundList;
    std::vector<unsigned short> m_bounds;
};
