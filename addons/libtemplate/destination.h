#pragma once

#include "addons/libtemplate/kinds.h"

#include <QStringList>

#include <array>

class IMemAPI;

namespace library {

// The channel, rack or unit that a store takes from and a recall writes to, as far as the console's selection
// and the window's target keys say.
struct Destination {

    int channel = 0;            // the selected one
    int target = -1;            // of the two dynamics, or of the eight racks
    std::array<int, 8> racks{}; // what is mounted

    bool isOutputChannel() const;
    // The channel or rack, if one is chosen for this kind of library.
    QString place(LibraryNumber kind, IMemAPI& api) const;
    // How questions call it, and commands; see libraryTarget().
    QString name(LibraryNumber kind, IMemAPI& api, const QStringList& others = {}) const;
    int number(LibraryNumber kind) const;
    // Whose settings a recall replaces as well, since they are paired or linked with it.
    QStringList followers(LibraryNumber kind, IMemAPI& api) const;
    // Whether entries of this kind are for what is chosen.
    bool fits(LibraryNumber kind) const;
    // Whether a target key can be chosen for this kind of library.
    bool offers(LibraryNumber kind, int target) const;
};

// Whether the entry may be recalled there.
bool mayRecall(LibraryNumber kind, const Destination& to, int entry, int type);
// Whether the entry may be dragged out of the console's list.
bool mayLeave(LibraryNumber kind, int entry);
// A channel entry that was stored from another type of output channel.
bool isOfOtherChannelType(const Destination& to, int entry, int type);

} // namespace library
