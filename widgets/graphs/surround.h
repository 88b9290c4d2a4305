#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QBasicTimer>
#include <QWidget>

// -- an interface for others: nothing in this program uses what follows --

// A position between left and right, front and rear, that is dragged over a picture. A fast drag leaves a
// trail that fades. Its address names a surround channel, or the first of an effect's two parameters.
class CSurround : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap m_imageBgnd READ pixmapBgnd WRITE setPixmapBgnd)
    Q_PROPERTY(QPixmap m_imageMain READ pixmapMain WRITE setPixmapMain)
    Q_PROPERTY(QPixmap m_imageGhst READ pixmapGhst WRITE setPixmapGhst)
    Q_PROPERTY(int m_maxGhosts READ ghosts WRITE setGhosts)
    Q_PROPERTY(int interval READ interval WRITE setInterval)
    Q_PROPERTY(surrKind surroundKind READ surroundKind WRITE setSurroundKind)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)

public:
    enum surrKind { InChSurr, FxSurr };
    Q_ENUM(surrKind)
    static constexpr int reach = 63; // from the centre to each side

    explicit CSurround(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& pixmapBgnd() const { return m_ground.picture(); }
    const QPixmap& pixmapMain() const { return m_puck; }
    const QPixmap& pixmapGhst() const { return m_ghost; }
    int ghosts() const { return m_mostGhosts; }
    int interval() const { return m_interval; }
    surrKind surroundKind() const { return m_kind; }
    int nSubImages() const { return m_ground.rows(); }
    bool userInteractionActive() const { return m_dragging; }
    QPoint position() const { return m_position; } // left and front are negative

    QSize sizeHint() const override;

public Q_SLOTS:
    void setPixmapBgnd(const QPixmap& picture);
    void setPixmapMain(const QPixmap& picture) { paintWith(*this, m_puck, picture); }
    // Without it the trail shows the puck itself.
    void setPixmapGhst(const QPixmap& picture) { paintWith(*this, m_ghost, picture); }
    void setGhosts(int count);
    void setInterval(int milliseconds);
    void setSurroundKind(surrKind kind) { m_kind = kind; }
    void setnSubImages(int rows);
    void setXY(int right, int rear);
    void triggerEmitValueChanged() { moved(true); }

Q_SIGNALS:
    void positionChange(const QPoint& position);
    void textualPositionChange(const QString& text);

protected:
    void letGo() override { m_dragging = false; }
    std::vector<Address> dragged() const override { return observed(); }
    void grip(QPointF hand) override { m_grip = m_position - positionAt(hand.toPoint()); }
    void pull(QPointF hand) override;
    std::vector<Address> observed() const override;
    void perform(int operation, const Q_UINT8* data, bool force) override;

    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    struct Axis {
        short parameter;
        int sign, centre; // stored = sign * position + centre
    };
    std::array<Axis, 2> axes() const;
    void moved(bool byUser);
    void report();
    void leaveGhost();

    QSize travel() const; // of the puck's corner
    QPoint cornerAt(QPoint position) const;
    QPoint positionAt(QPoint point) const;

    PictureStrip m_ground;
    QPixmap m_puck, m_ghost;
    surrKind m_kind = InChSurr;
    QPoint m_position;
    bool m_dragging = false;
    QPoint m_grip; // how far the position is from what the mouse points at

    std::vector<QPoint> m_trail; // oldest first
    int m_mostGhosts = 0;
    int m_interval = 50;
    int m_untilGhost = 0; // steps of the drag
    QBasicTimer m_fading;
};
