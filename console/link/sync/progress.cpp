#include "console/link/sync/progress.h"

#include "platform/appserver.h"

#include <algorithm>
#include <mutex>

struct SyncProgress::State {
    void deliver() {
        // A handler may run the event loop, and so come back here.
        const std::lock_guard delivering(handlerMutex);
        int shownDone, shownTotal;
        QString shown;
        {
            const std::lock_guard lock(mutex);
            if (!posted) return;
            posted = false;
            shown = text;
            shownTotal = total;
            // The total would look as if the work were done.
            shownDone = finished ? done : std::min(done, total - 1);
        }
        if (handler)
            handler->progress(host, shownDone, shownTotal, reinterpret_cast<const char16_t*>(shown.utf16()));
    }

    std::recursive_mutex handlerMutex;
    IMPClientProgressHandler* handler;
    IUnknown* const host;
    QObject* const context;

    std::mutex mutex;
    int done = 0;
    int underWay = 0; // the share of what was begun last
    int total;        // with one for the end
    QString text;
    bool finished = false;
    bool posted = false;
};

SyncProgress::SyncProgress(IMPClientProgressHandler* handler, IUnknown* host, QObject& context, int total)
    : state(new State{.handler = handler, .host = host, .context = &context, .total = total + 1}) {}

void SyncProgress::step(const QString& text, int share) { tell(text, share); }
void SyncProgress::setText(const QString& text) { tell(text, 0); }
void SyncProgress::finish(const QString& text, bool success) { tell(text, 0, success); }

void SyncProgress::tell(const QString& text, int share, bool all) {
    {
        const std::lock_guard lock(state->mutex);
        state->finished = all;
        if (share) state->done += std::exchange(state->underWay, share);
        if (all) state->done = state->total;
        state->text = text;
        if (std::exchange(state->posted, true)) return;
    }
    postToGui(state->context, [state = state] { state->deliver(); });
}

void SyncProgress::close() {
    if (!state->handler) return;
    constexpr int atMostMs = 500;
    callOnGui([state = state] { state->deliver(); }, atMostMs);
    const std::lock_guard lock(state->handlerMutex);
    state->handler = nullptr;
}
