#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QWidget>

#include <memory>

class CCompositeAux;

// One send of a composite: it edits the level and also follows the two parameters before it, on and pre/post.
class CAuxChild : public QObject, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL

public:
    explicit CAuxChild(CCompositeAux& owner);

    int level() const { return m_level; }
    QString text(int tableId) const { return valueText(tableId, m_level); } // of the level
    bool isOn() const { return m_on; }
    bool isPreFader() const { return m_preFader; }
    // How far the level lies between its limits, from 0 to 1.
    double share() const;
    // The mouse on its bar, which is as wide. The level comes to where it was pressed, or is only held.
    void press(int place, int width);
    void hold(int place, int width);
    void move(int place) { drag(QPointF(place, 0)); }
    void toggle();

    bool isFixed() const { return m_fixed; }
    // A fixed send has its full level and always follows the fader.
    void setFixed(bool on);

protected:
    bool takes(int) const override { return true; }
    std::vector<Address> observed() const override;
    void showValue(int value, bool force) override;
    void letGo() override;
    void grip(QPointF hand) override;
    void pull(QPointF hand) override;
    bool storeValue(int value) override;

private:
    CCompositeAux& m_owner;
    int m_level = 0;
    bool m_on = true;
    bool m_preFader = false;
    bool m_fixed = false;
    int m_barWidth = 0;
    int m_gripPlace = 0, m_gripLevel = 0; // that belong together
    bool m_isChosen = false;              // by a press: the console may have another level than is shown
};

// The sends of a channel strip: a column of level bars in groups ("layers") of four, which can be folded
// away. Dragging a bar sets its level, a click on its left switches the send.
class CCompositeAux : public QWidget, public TMemProxy {
    Q_OBJECT
    Q_PROPERTY(QPixmap thumbImage READ thumbImage WRITE setThumbImage)
    Q_PROPERTY(QPixmap offPreFader READ offPreFader WRITE setOffPreFader)
    Q_PROPERTY(QPixmap onPreFader READ onPreFader WRITE setOnPreFader)
    Q_PROPERTY(QPixmap offPostFader READ offPostFader WRITE setOffPostFader)
    Q_PROPERTY(QPixmap thumbNailPostImage READ thumbNailPostImage WRITE setThumbNailPostImage)
    Q_PROPERTY(QPixmap thumbNailPreImage READ thumbNailPreImage WRITE setThumbNailPreImage)
    Q_PROPERTY(QPixmap pixmap READ pixmap WRITE setPixmap)
    Q_PROPERTY(int tableId READ tableId WRITE setTableId)
    Q_PROPERTY(int numChildren READ numChildren WRITE setNumChildren)
    Q_PROPERTY(QString headerList READ headerList WRITE setHeaderList)
    Q_PROPERTY(QString layerList READ layerList WRITE setLayerList)
    Q_PROPERTY(int headerHeight READ headerHeight WRITE setHeaderHeight)
    Q_PROPERTY(int separation READ separation WRITE setSeparation)
    Q_PROPERTY(int margin READ margin WRITE setMargin)
    Q_PROPERTY(int childIndexStart READ childIndexStart WRITE setChildIndexStart)
    Q_PROPERTY(EAddressingMode addrMode READ addrMode WRITE setAddrMode)
    Q_PROPERTY(QString namedAddress READ namedAddress WRITE setNamedAddress)
    Q_PROPERTY(bool undoEnable READ isUndoEnable WRITE setUndoEnable)
    Q_PROPERTY(int numDefaultKind READ numDefaultKind WRITE setNumDefaultKind)

public:
    enum EAddressingMode { eMix, eInputs, eMatrix };
    Q_ENUM(EAddressingMode)

    explicit CCompositeAux(QWidget* parent = nullptr, const char* name = nullptr);

    // The bars of a send by its state, and the caps at their ends.
    const QPixmap& thumbImage() const { return m_bars[OnPost].picture(); }
    const QPixmap& offPreFader() const { return m_bars[OffPre].picture(); }
    const QPixmap& onPreFader() const { return m_bars[OnPre].picture(); }
    const QPixmap& offPostFader() const { return m_bars[OffPost].picture(); }
    const QPixmap& thumbNailPostImage() const { return m_caps[0].picture(); }
    const QPixmap& thumbNailPreImage() const { return m_caps[1].picture(); }
    // The background: a header, then a band for each layer.
    const QPixmap& pixmap() const { return m_background; }
    int tableId() const { return m_tableId; }
    int numChildren() const { return int(m_children.size()); }
    QString headerList() const;
    QString layerList() const;
    int headerHeight() const { return m_headerHeight; }
    int separation() const { return m_separation; }
    int margin() const { return m_margin; }
    int childIndexStart() const { return m_firstNumber; }
    EAddressingMode addrMode() const { return m_mode; }

    bool hasLayering() const { return m_layerHeights.size() > 1; }
    bool layerCollapsed(int layer) const { return !(m_layers >> layer & 1); }
    int calcHeight() const;
    // A press there jumps to its level; left of it is its switch.
    bool isLevel(QPoint point) const { return point.x() >= m_margin && childAt(point) >= 0; }

    void process(const Q_UINT8*, int, Q_UINT32) override {}
    void connectMemAPI() override {}
    // The sends have no widgets: this one is shown while any of them is bound.
    void applyConnection(int channel) override;
    TMemProxy* realMemoryProxy(QMouseEvent* event) override;

public Q_SLOTS:
    void setThumbImage(const QPixmap& picture) { setBar(OnPost, picture); }
    void setOffPreFader(const QPixmap& picture) { setBar(OffPre, picture); }
    void setOnPreFader(const QPixmap& picture) { setBar(OnPre, picture); }
    void setOffPostFader(const QPixmap& picture) { setBar(OffPost, picture); }
    void setThumbNailPostImage(const QPixmap& picture) { setCap(0, picture); }
    void setThumbNailPreImage(const QPixmap& picture) { setCap(1, picture); }
    void setPixmap(const QPixmap& picture) { paintWith(*this, m_background, picture); }
    void setTableId(int table) { m_tableId = table; }
    void setNumChildren(int count);
    // The room above the bars of each layer, and the layers' whole heights; separated by ";".
    void setHeaderList(const QString& gaps);
    void setLayerList(const QString& heights);
    void setHeaderHeight(int height) { paintWith(*this, m_headerHeight, height); }
    void setSeparation(int pixels) { paintWith(*this, m_separation, std::max(pixels, 0)); }
    void setMargin(int pixels) { paintWith(*this, m_margin, std::max(pixels, 0)); }
    void setChildIndexStart(int number);
    void setAddrMode(EAddressingMode mode) { m_mode = mode; }
    // "%1" stands for the send's number, or in matrix mode for the channel of two hexadecimal digits. The
    // sends must exist by then.
    void setNamedAddress(const QString& address) override;

    // Bit n shows layer n.
    void setLayerCollapsed(Q_UINT8 layers);
    void setLayerMoved(int top);
    void setFixed(bool fixed, int first, int count = 1);

Q_SIGNALS:
    void alternativeDisplayBegin();
    void alternativeDisplayEnd();
    void textualValueChange(const QString& text);
    void layerChanged(Q_UINT8 layers);
    void layerMoved(int top);

protected:
    void hideEvent(QHideEvent*) override { letGo(); }
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    friend class CAuxChild;
    enum Look { OffPost, OffPre, OnPost, OnPre, Looks };
    enum class Mouse { Idle, OnBar, Dragging, OnSwitch };

    int placeOnBar(QPoint point) const { return point.x() - barRect(m_pressed).left(); }

    void setBar(Look look, const QPixmap& picture) { paintWith(*this, m_bars[look], PictureStrip(picture)); }
    void setCap(int preFader, const QPixmap& picture) {
        paintWith(*this, m_caps[preFader], PictureStrip(picture));
    }
    void sendChanged(const CAuxChild& child);

    QSize barSize() const;
    // Where a send's bar lies; null when its layer is folded away.
    QRect barRect(int child) const;
    int childAt(QPoint point) const;
    void letGo();
    void letGo(const CAuxChild& child); // if it is held
    void paintBar(QPainter& painter, int child) const;

    PictureStrip m_bars[Looks];
    PictureStrip m_caps[2];
    QPixmap m_background;
    int m_tableId = 5;
    int m_margin = 10;
    int m_separation = 8;
    int m_headerHeight = 0;
    int m_firstNumber = 1;
    EAddressingMode m_mode = eMix;
    QString m_address;
    std::vector<int> m_headerGaps;
    std::vector<int> m_layerHeights;
    Q_UINT8 m_layers = 255;
    std::vector<std::unique_ptr<CAuxChild>> m_children; // also QObject children, by which they are bound

    Mouse m_mouse = Mouse::Idle;
    int m_pressed = -1;
    bool m_wasOn = false; // the send whose switch is pressed
};
