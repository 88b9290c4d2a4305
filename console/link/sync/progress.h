#pragma once

#include "platform/host.h"

#include <QString>

#include <memory>

// The progress of a synchronisation. The thread that works never waits for those who listen: they are
// told the newest state, however much has happened in between.
//
// Any thread may call.
class SyncProgress {
public:
    static constexpr int question = 50; // as many bytes take about as long

    // The handler may be null. It is called on the GUI thread, while `context` lives.
    SyncProgress(IMPClientProgressHandler* handler, IUnknown* host, QObject& context, int total);

    // Begins with the next share of the total, which is counted in bytes.
    void step(const QString& text, int share = question);
    void setText(const QString& text); // without a step
    // Everything is done, or with success false as much as there is.
    void finish(const QString& text, bool success);
    // Has the last state told, if there is time, and nothing from then on.
    void close();

private:
    struct State;
    void tell(const QString& text, int share, bool all = false);

    const std::shared_ptr<State> state;
};
