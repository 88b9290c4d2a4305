/*
 * Puts off a widget's refresh while a window or page around it is hidden, and runs it when that
 * one is shown. postpone() looks for the hidden ancestor and leaves the callback in its Backlog,
 * which filters the ancestor's events. The flag m_waiting holds a SparedRefresh to one entry until
 * the callback runs.
 */
#include "widgets/controls/sparedrefresh.h"

#include "platform/plugin.h"

#include <QEvent>
#include <QHash>
#include <QPointer>
#include <QWidget>

#include <utility>
#include <vector>

namespace {

// What is to be made up for when a window is shown. Belongs to the window.
class Backlog : public QObject {
public:
    static Backlog& of(QWidget& window) {
        Backlog*& backlog = s_all[&window];
        if (!backlog) backlog = new Backlog(window);
        return *backlog;
    }
    // The map must forget the window here, or a later one at the same address would find a dead
    // Backlog.
    ~Backlog() override { s_all.remove(m_window); }

    void add(QWidget& widget, std::function<void()> refresh) {
        m_waiting.emplace_back(&widget, std::move(refresh));
    }

    bool eventFilter(QObject*, QEvent* event) override {
        // The list is emptied before the callbacks run, so a refresh that postpones again does not
        // alter the list being walked.
        if (event->type() == QEvent::Show)
            for (const auto& [widget, refresh] : std::exchange(m_waiting, {}))
                if (widget) refresh();
        return false;
    }

private:
    explicit Backlog(QWidget& window)
        : QObject(&window)
        , m_window(&window) {
        window.installEventFilter(this);
    }

    static inline QHash<QWidget*, Backlog*> s_all;
    QWidget* const m_window;
    std::vector<std::pair<QPointer<QWidget>, std::function<void()>>> m_waiting;
};

QWidget* hiddenWindowAround(QWidget& widget) {
    for (QWidget* each = &widget; each; each = each->parentWidget()) {
        // isHidden() alone is also true for a window never shown.
        const bool wasHidden = each->isHidden() && each->testAttribute(Qt::WA_WState_ExplicitShowHide);
        if (wasHidden && (each->isWindow() || each->windowType() == Qt::SubWindow ||
                          dynamic_cast<IEditorExtensions*>(each)))
            return each;
    }
    return nullptr;
}

} // namespace

bool SparedRefresh::postpone(QWidget& widget, const std::function<void()>& refresh) {
    if (widget.isVisible()) return false;
    if (m_waiting) return true;
    QWidget* const window = hiddenWindowAround(widget);
    if (!window) return false;
    m_waiting = true;
    Backlog::of(*window).add(widget, [this, refresh] {
        m_waiting = false;
        refresh();
    });
    return true;
}
