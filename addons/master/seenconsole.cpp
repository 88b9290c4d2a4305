#include "addons/master/seenconsole.h"

#include "addons/master/online.h"
#include "addons/master/transferloss.h"

void SeenConsole::look(IMemAPI& memory) {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    if (!extended || !consoleAnswers(memory) || looking) return;
    const bool isTold = isLinked(memory);
    const unsigned parts = (isTold && there.hasMix ? 0u : IMemAPIxtnd::ItsMix) |
                           (isTold && there.entries && !areEntriesOld ? 0u : IMemAPIxtnd::ItsEntries);
    if (!parts) return;
    areEntriesOld = false;
    awaitsMix.clear();
    looking = std::make_unique<QObject>();
    extended->MAPI_lookAtConsole(looking.get(), parts, [=, this](const ConsoleContents& seen) {
        looking.reset();
        areEntriesOld |= parts & IMemAPIxtnd::ItsEntries && !seen.entries;
        if (awaitsMix && parts & IMemAPIxtnd::ItsMix) there.hasMix.reset();
        learn(seen);
        told();
    });
}

void SeenConsole::lookOnceMore(IMemAPI& memory, QObject* asker, unsigned parts,
                               std::function<void(bool isSeen)> then) {
    // Over a MIDI cable it takes a while to see what the mix is. If that look isn't over yet, it will do.
    // Dropped, its answer would still fill the cable.
    const bool waits = parts & IMemAPIxtnd::ItsMix && looking && !(there.hasMix && isLinked(memory));
    if (waits)
        awaitsMix = asker;
    else
        looking.reset();
    const unsigned asked = waits ? parts & ~IMemAPIxtnd::ItsMix : parts;
    memory.MAPI_xtnd(nullptr)->MAPI_lookAtConsole(asker, asked, [=, this](const ConsoleContents& seen) {
        learn(seen);
        const bool isOld = there.hasMix && !there.entries; // and never says which entries it has
        const bool mixIsSeen = bool((asked & IMemAPIxtnd::ItsMix ? seen : there).hasMix);
        then((!(parts & IMemAPIxtnd::ItsMix) || mixIsSeen) &&
             (!(parts & IMemAPIxtnd::ItsEntries) || seen.entries || isOld));
    });
}

void SeenConsole::learn(const ConsoleContents& seen) {
    if (seen.hasMix) {
        there.hasMix = seen.hasMix;
        there.lacksOurs = seen.lacksOurs;
    }
    if (seen.entries) there.entries = seen.entries;
    if (!firstEntries) firstEntries = there.entries;
}

void SeenConsole::forget() {
    looking.reset();
    there = {};
    firstEntries.reset();
}

LibraryEntries SeenConsole::storedSinceFirstLook() const { return without(*there.entries, *firstEntries); }
