#pragma once

#include <QObject>
#include <QStringList>
#include <QWidgetList>

class CLayerHandler;
class QMenu;
class QPoint;

// A window whose channel strips show their controls in layers, which the user can show or fold away. In
// masks, bit i stands for layer i, and a set bit for a shown layer.
class layerBase {
public:
    virtual ~layerBase() = default;
    virtual const char* layerName(int index) = 0; // null behind the last layer
    virtual bool isLayerHidden(int index) = 0;
    virtual bool isLayerCollapsible(int index) = 0;
    virtual void setLayerHidden(int index, bool hidden) = 0;
    virtual int stripCount() = 0;
    virtual void setLayerMask(unsigned mask) = 0;
    virtual unsigned layerMask() = 0;
    virtual CLayerHandler* layerHandler() = 0;

    QString name; // of the window, under which its default is kept
};

// The layer menu of one window, which is its parent, and the default layering that the user keeps for it.
// Installed as event filter, it opens the menu on a right click.
class CLayerHandler : public QObject {
    Q_OBJECT

public:
    explicit CLayerHandler(QObject* parent);

    // False when the window has no layers.
    bool populateLayerMenu(QMenu* menu, layerBase* layer);
    bool executeLayerMenu(layerBase* layer, const QPoint& position);
    // Leaves the window as it is when the user has not kept a default.
    void applyDefaultLayering(layerBase* layer);

    bool eventFilter(QObject* watched, QEvent* event) override;

public slots:
    void changeLayer(int index);
    void showAll();
    void foldAll();
    void setDefault();

private:
    layerBase* getCurrentLayerBase() const;
    static layerBase* findLayer(QObject* object);
    bool runMenu(QWidget* parent, layerBase* layer, const QPoint& position);
};

// -- an interface for others: nothing in this program uses what follows --

// The layers of one strip, in order.
class CLayerData {
public:
    // Without a name the layer takes the widget's.
    void appendUILayer(QWidget* widget, bool collapsible, const char* name = nullptr);

    const QWidgetList& getLayers() const { return layers; }
    const QStringList& getLayerNames() const { return names; }
    unsigned getCollapsibleMask() const { return collapsible; }

private:
    QWidgetList layers;
    QStringList names;
    unsigned collapsible = 0;
};
