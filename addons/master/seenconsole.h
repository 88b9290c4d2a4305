#pragma once

#include "memapi/imemapixtnd.h"

#include <QObject>
#include <QPointer>

#include <memory>

// The console as the question has seen it, since it was last silent.
class SeenConsole {
public:
    explicit SeenConsole(std::function<void()> told)
        : told(std::move(told)) {}

    // Until each answer has come; `told` is called after each look. While the two are apart nobody tells what
    // the console's user stores, or that he begins a mix, so it is looked at again and again. Online that
    // would keep all else from being compared.
    void look(IMemAPI& memory);
    // Once more, for these parts, before something is done that they tell of. This look goes with its asker,
    // and the one above ends or is a part of it.
    void lookOnceMore(IMemAPI& memory, QObject* asker, unsigned parts, std::function<void(bool isSeen)> then);
    void forget();
    void entriesHaveChanged() { areEntriesOld = true; }

    const ConsoleContents& contents() const { return there; }
    bool hasMix(bool unlessKnown) const { return there.hasMix.value_or(unlessKnown) && !there.lacksOurs; }
    LibraryEntries storedSinceFirstLook() const; // once entries are known

private:
    void learn(const ConsoleContents& seen);

    const std::function<void()> told;
    // Who waits for a look. Without it the answers are of no interest any more.
    std::unique_ptr<QObject> looking;
    QPointer<QObject> awaitsMix; // of this look: what was known before doesn't count for him
    ConsoleContents there;       // as far as it has told
    std::optional<LibraryEntries> firstEntries;
    bool areEntriesOld = false; // by what has been heard since
};
