#pragma once

#include "console/link/protocol/messages.h"
#include "memapi/address.h"

class CorvanIMemAPI;

// A value that the console tells, or one for each channel. It looks the same whether it answers a question or
// the console's user has moved something. So it is offered to whoever may have asked, and what nobody has
// asked for is a move. Under the API lock.
class ToldValue {
public:
    static void receive(CorvanIMemAPI& api, std::span<const std::uint8_t> body);

private:
    enum class Asker { Nobody, Waits, KeepsIt }; // what is kept doesn't get into the memory

    ToldValue(CorvanIMemAPI& api, const ReceivedChange& change, bool ofEvery)
        : api(api)
        , change(change)
        , at(paramAddress(change.element, change.parameter, change.channel))
        , ofEvery(ofEvery) {}

    void receive() const;
    Asker offer() const;
    void doubtWhatFollows() const;
    bool isFromBeforeRecall() const;
    void compareAgain() const;
    void takeOver(bool isMove) const;
    bool mayEndCue() const;
    bool store(bool followsSelection) const;
    void followKeyInCue(int channel, int value) const;

    int channel(int i) const { return ofEvery ? i : change.channel; }
    ParamAddress ownAddress(int i) const;

    CorvanIMemAPI& api;
    const ReceivedChange change;
    const ParamAddress at;
    const bool ofEvery;
};
