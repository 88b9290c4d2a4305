/*
 * Lays equal strips side by side in a scroll area and folds the same sections of all of them
 * according to one bit mask. The constructor makes the strips, and memoryAttached() binds them to
 * their channels before the handler applies the default layering. A change of the mask ends in
 * setLayerMask(), which stacks the sections of each strip anew and fits the group and the window
 * to the new height. Scrolling, resizing and moving the focus end in showWholeStrips(), which
 * hides strips that the edge would cut.
 */
#include "addons/common/stripwindow.h"

#include "addons/common/windowids.h"
#include "utilities/input.h"
#include "widgets/controls/compositeaux.h"
#include "widgets/controls/editoropener.h"
#include "widgets/controls/labeldisplay.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyle>

Strip::Strip(const forms::Form& form, QWidget* parent, int number)
    : StatePanel(form, parent)
    , ownNumber(number) {
    setObjectName(QString("ChannelStrip%1").arg(number));
}

void Strip::openChannelFrom(const char* label, const char* control, int channelOffset) {
    enum Entry { MainView = 1, AdditionalView };
    auto* hotspot = ui.get<CHotspotLabel>(label);
    auto* proxy = ui.get<TMemProxy>(control);
    new EditorOpener(hotspot, proxy, CLSID_SelectedChannel, MainView, 0, channelOffset);
    new EditorOpener(hotspot, proxy, CLSID_SelectedChannel, AdditionalView, NS_Utilities::ControlButton,
                     channelOffset);
}

StripWindow::StripWindow(AddOn& addOn, const Strips& strips)
    : EditorWindow(addOn, "")
    , info(strips)
    , group(new QWidget)
    , area(new QScrollArea(this))
    , handler(new CLayerHandler(this)) {
    layerBase::name = strips.title;
    setWindowTitle(strips.title);
    int right = 0;
    for (int n = 0; n < strips.count; ++n) {
        Strip* strip = strips.make(group, strips.firstNumber + n);
        strip->move(right, 0);
        right += strip->width();
        row.push_back(strip);
    }
    const int height = row.empty() ? 0 : row.front()->height();
    group->setFixedSize(right, height);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidget(group);
    // Names, faders and ON keys stand at the foot, which stays in view.
    QScrollBar* const bar = area->verticalScrollBar();
    // Keeps the distance to the foot when the range changes: at 100 of 120 the view is 20 above
    // it, and a new maximum of 80 gives 100 + 80 - 120 = 60. The lambda is mutable to remember the
    // last maximum.
    connect(bar, &QScrollBar::rangeChanged, this, [bar, before = 0](int, int most) mutable {
        bar->setValue(bar->value() + most - std::exchange(before, most));
    });
    QScrollBar* const sideways = area->horizontalScrollBar();
    sideways->setSingleStep(stripWidth());
    // Rounds to the nearest strip: with strips 60 wide, 100 becomes (100 + 30) / 60 * 60 = 120.
    // Setting the value runs this lambda again, which ends there because a rounded value stays as
    // it is.
    connect(sideways, &QScrollBar::valueChanged, this, [this, sideways](int value) {
        sideways->setValue((value + stripWidth() / 2) / stripWidth() * stripWidth());
        showWholeStrips();
    });
    area->viewport()->installEventFilter(this);
    setSizeIncrement(stripWidth(), 1);
    limitSize(group->size());
    resize(group->size());
}

void StripWindow::memoryAttached(IMemAPI& api) {
    for (int n = 0; n < int(row.size()); ++n) {
        // With firstChannel 0 and a step of 2, the third strip gets channel 4.
        row[n]->bind(api, info.firstChannel + n * info.channelStep);
        row[n]->memoryAttached(api);
    }
    handler->applyDefaultLayering(this);
}

// ---- Layers

bool StripWindow::isLayerCollapsible(int index) {
    return index >= 0 && index < int(info.layers.size()) && info.layers[index].name;
}

const char* StripWindow::layerName(int index) {
    return isLayerCollapsible(index) ? info.layers[index].name : nullptr;
}

void StripWindow::setLayerHidden(int index, bool hidden) {
    setLayerMask(hidden ? shown & ~(1u << index) : shown | 1u << index);
}

void StripWindow::setLayerMask(unsigned mask) {
    shown = mask;
    setUpdatesEnabled(false);
    int height = 0;
    for (Strip* strip : row) height = arrangeLayers(*strip);
    group->setFixedHeight(height);
    // The maximum has to change before the resize, or Qt would hold the window to the old one. It
    // can include room for a horizontal bar, hence maximumHeight() below.
    limitSize({width(), height});
    resize(width(), maximumHeight());
    setUpdatesEnabled(true);
}

int StripWindow::arrangeLayers(Strip& strip) const {
    int top = 0;
    const QWidget* sendsDone = nullptr;
    for (int layer = 0; layer < int(info.layers.size()); ++layer) {
        QWidget* section = strip.widgets().get(info.layers[layer].widget);
        if (section == sendsDone) continue;
        bool shows = !info.layers[layer].name || shown >> layer & 1;
        if (auto* sends = dynamic_cast<CCompositeAux*>(section); sends && sends->hasLayering()) {
            // The shift makes this entry's bit the lowest: with sends from layer 3 on, 101000
            // becomes 101. The folding must come before height() is read below.
            sends->setLayerCollapsed(Q_UINT8(shown >> layer)); // it folds its own layers
            sends->setLayerMoved(top);
            sendsDone = sends;
            shows = true;
        }
        if (shows) {
            section->move(0, top);
            top += section->height();
        }
        section->setVisible(shows);
    }
    strip.setFixedHeight(top);
    return top;
}

// A bar for scrolling takes room of its own, and none from the strips.
void StripWindow::limitSize(const QSize& now) {
    const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    // A low window needs a vertical bar, which costs width, and a narrow one a horizontal bar,
    // which costs height. With a group of 480 x 600 and a bar of 16, a window of 480 x 400 may
    // become 496 wide.
    const bool isNarrow = now.width() < group->width(), isLow = now.height() < group->height();
    setMaximumSize(group->size() + QSize(isLow ? bar : 0, isNarrow ? bar : 0));
}

void StripWindow::resizeEvent(QResizeEvent* event) {
    EditorWindow::resizeEvent(event);
    limitSize(size());
    // A layout would miss the new height in a window that is just being shown.
    const int beside = maximumWidth() - group->width();
    // The view gets a whole number of strips: 215 wide, with 16 for the bar and strips of 60,
    // gives 3 * 60 + 16 = 196.
    area->setGeometry(0, 0, (width() - beside) / stripWidth() * stripWidth() + beside, height());
}

bool StripWindow::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) showWholeStrips();
    return EditorWindow::eventFilter(watched, event);
}

// No strip is cut in half: beside the last name, part of another one would be read for a whole one.
void StripWindow::showWholeStrips() {
    const int left = area->horizontalScrollBar()->value(), right = left + area->viewport()->width();
    for (Strip* strip : row) {
        const bool isInView = strip->x() == left || (strip->x() > left && strip->geometry().right() < right);
        // The strip with the focus stays, even when cut, because Qt moves the focus away from a
        // widget that is hidden.
        const bool shows = isInView || strip->isAncestorOf(QApplication::focusWidget());
        if (shows == strip->isHidden()) strip->setVisible(shows);
    }
}

// Names are typed one after the other, also those that aren't in view yet.
bool StripWindow::focusNextPrevChild(bool next) {
    // Qt passes over hidden widgets when it looks for the next one to focus.
    for (Strip* strip : row)
        if (strip->isHidden()) strip->show();
    const bool isFound = EditorWindow::focusNextPrevChild(next);
    area->ensureWidgetVisible(QApplication::focusWidget());
    showWholeStrips();
    return isFound;
}

void StripWindow::contextMenuEvent(QContextMenuEvent* event) {
    setFocus();
    handler->executeLayerMenu(this, event->globalPos());
}

Result StripWindow::getPrivateData(QVariant* data) { return give(data, shown); }

Result StripWindow::setPrivateData(const QVariant& data) {
    if (!data.isValid()) return E_FAIL;
    // The comparison runs on the GUI thread, so it sees the mask of that moment. For a posted
    // call, S_OK comes back before the layers have changed.
    const auto apply = [this, mask = data.toUInt()] {
        if (mask != shown) setLayerMask(mask);
    };
    onGuiThread() ? apply() : postToGui(this, apply);
    return S_OK;
}

#include "moc_stripwindow.cpp"
