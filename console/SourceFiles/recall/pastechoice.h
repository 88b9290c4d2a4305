#pragma once

#include "console/SourceFiles/recall/scenevalues.h"

#include <vector>

// What a global paste writes into a scene: the choice is made from both scenes as they are before the paste,
// and the writes are then made in the order in which they were planned.
class PasteChoice {
public:
    struct Write {
        At at;
        std::int32_t value;
    };

    // The memory's context is the scene that receives.
    PasteChoice(const Values& v, const IncomingScene& copied)
        : v(v)
        , copied(copied) {}

    std::vector<Write> ofInputs();
    std::vector<Write> ofOutputs();
    std::vector<Write> ofRacksAndDCAs();
    std::vector<Write> ofPatchesAndNames();

    // The instances of kSetupGlobalPasteFilterIn and ...Out.
    enum Item {
        kAll,
        kAttenuatorItem,
        kEQItem,
        kDynamics1Item,
        kDynamics2Item, // and those of outputs
        kFaderItem = 6,
        kOnItem,
        kPanItem,
        kInsertItem,
        kMixSendItem,
        kMixSendOnItem,
        kMatrixSendItem,
        kMatrixSendOnItem,
        kNameItem,
        kSendsToOutputsItem, // what all channels send to the chosen outputs
        kHeadAmpItem,
        kPatchItem,
        kFirstMixItem, // one for each bus
        kFirstMatrixItem = kFirstMixItem + 16
    };
    static bool isOn(const Values& v, Module filter, int item) { return v.isOn({filter, item}); }
    static bool isChosen(const Values& v, ChannelKind, int index);

private:
    // The sends and pans of all channels to a kind of buses.
    struct Sends {
        Module module;
        ChannelKind from, to;
        bool pan;
    };
    static const Sends kSends[];
    static const Sends* sendsOf(Module);

    void paste(At at) { write(at, copied.get(at)); }
    void write(At at, std::int32_t value) { writes.push_back({at, value}); }
    void forModules(int first, int last, void (PasteChoice::*choose)(At));

    bool isChosen(ChannelKind kind, int index) const { return isChosen(v, kind, index); }
    bool isOn(Module filter, int item) const { return isOn(v, filter, item); }
    bool passes(At, Module filter) const;
    bool isFixedBus(ChannelKind buses, int bus) const;
    bool passesBus(ChannelKind buses, int bus, Module filter) const;

    void pasteSend(At, const Sends&, Module filter);
    void pastePan(At, const Sends&, Module filter);
    void releaseDynamics(Module dynamics, int index);

    void input(At);
    void loneInputPan(At);
    void output(At);
    void outputSetting(At, ChannelKind);
    void rackOrDCA(At);
    void patchOrName(At);

    const Values& v;
    const IncomingScene& copied;
    std::vector<Write> writes;
};
