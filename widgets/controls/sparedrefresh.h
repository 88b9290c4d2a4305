#pragma once

#include <functional>

class QWidget;

// Spares the windows that nobody sees the work of following the memory. A hidden window, or a page behind
// another one, notes that it is stale and refreshes once when it is shown again. Windows that were never
// shown follow as usual, since whoever builds them relies on what they hold.
class SparedRefresh {
public:
    // False when the widget can be seen and has to refresh now. Otherwise `refresh` runs as soon as its
    // window is shown, if the widget still lives; this object belongs to the widget.
    bool postpone(QWidget& widget, const std::function<void()>& refresh);

private:
    bool m_waiting = false;
};
