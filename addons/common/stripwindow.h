#pragma once

#include "addons/common/editorwindow.h"
#include "utilities/layers.h"

#include <span>

class CHotspotLabel;
class QScrollArea;

// One channel's strip: a form whose sections lie one below the other.
class Strip : public StatePanel {
public:
    Strip(const forms::Form& form, QWidget* parent, int number);

    // Counts from the window's first number.
    int number() const { return ownNumber; }
    // Once, when the strip has been bound to its channel.
    virtual void memoryAttached(IMemAPI&) {}

protected:
    // A double click on the label opens the selected channel's window on the strip's channel, with Control
    // one of its own. The offset leads from the control's channel to that window's.
    void openChannelFrom(const char* label, const char* control, int channelOffset);

private:
    const int ownNumber;
};

// A section of the strip and its name in the menu of layers. Sections without a name always show, and stand
// last. The sends (a CCompositeAux) stand once for each of their layers.
struct StripLayer {
    const char* widget;
    const char* name = nullptr;
    // For strips::sections(): the ground's picture, unless the widget is more than a ground.
    int height = 0;
    const char* ground = nullptr;
};

struct Strips {
    const char* title; // the user's default layers are kept under it
    std::span<const StripLayer> layers;
    Strip* (*make)(QWidget* parent, int number);
    int count;
    int firstNumber = 1;
    int firstChannel = 0;
    int channelStep = 1;
};

// `.make = makeStrip<MixStrip>`, a class that is made from (parent, number).
template <class Type> Strip* makeStrip(QWidget* parent, int number) { return new Type(parent, number); }

// Equal strips side by side. The user folds sections of all of them away, and the others move up.
class StripWindow : public EditorWindow, public layerBase {
    Q_OBJECT

public:
    StripWindow(AddOn& addOn, const Strips& strips);

    const std::vector<Strip*>& strips() const { return row; }

    const char* layerName(int index) override;
    bool isLayerHidden(int index) override { return !(shown >> index & 1); }
    bool isLayerCollapsible(int index) override;
    void setLayerHidden(int index, bool hidden) override;
    int stripCount() override { return int(row.size()); }
    void setLayerMask(unsigned mask) override;
    unsigned layerMask() override { return shown; }
    CLayerHandler* layerHandler() override { return handler; }

    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

protected:
    void memoryAttached(IMemAPI& api) override;
    void resizeEvent(QResizeEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    int arrangeLayers(Strip& strip) const; // returns its height
    int stripWidth() const { return row.front()->width(); }
    void showWholeStrips();
    void limitSize(const QSize& now);

    const Strips& info;
    std::vector<Strip*> row;
    QWidget* const group;
    QScrollArea* const area;
    CLayerHandler* const handler;
    unsigned shown = ~0u;
};

// The menu entry of an overview. Places count through all of them; the name is the window's title unless
// given.
template <const Strips& strips>
constexpr AddOnEntry overviewEntry(const char* shortcut, quint16 itemOrder, quint16 place,
                                   const char* name = strips.title) {
    return {.caption = "%1",
            .shortcut = shortcut,
            .menuPath = "&Windows[/]Overview[/]%1",
            .groupOrder = 300,
            .itemOrder = itemOrder,
            .windowKey = "OVERVIEW",
            .windowKeyIndex = place,
            .open = opened<StripWindow, &strips>,
            .name = name};
}
