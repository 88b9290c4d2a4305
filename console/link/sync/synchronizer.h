#pragma once

#include "console/link/sync/totalrecalltask.h"

class QProgressDialog;

// Runs synchronisations, one at a time.
class Synchronizer {
public:
    explicit Synchronizer(CorvanIMemAPI& api)
        : api(api) {}

    struct Outcome {
        Result error = S_OK;     // what ended it
        Result softError = S_OK; // a failure of single blocks that didn't
    };
    // See MAPI_synchronize. Not under the API lock.
    Outcome synchronize(TTotalRecallTask::Order order, Result* stop, QProgressDialog* dialog);
    // Ends the one that runs and waits for its end. Not under the API lock.
    void cancel();
    bool running() const;

    // The parameter that is asked for just now, when nothing may follow from its value.
    void takePlain(const std::optional<ParamAddress>& address);
    bool takesPlain(const ParamAddress& address) const { return plain == address; } // under the API lock

private:
    Outcome run(TTotalRecallTask::Order order, Result* stop, QProgressDialog* dialog);
    void forgetUndo();

    CorvanIMemAPI& api;
    mutable std::mutex slot;
    std::shared_ptr<TTotalRecallTask> task;
    bool busy = false;
    std::condition_variable free;

    std::optional<ParamAddress> plain; // under the API lock
};
