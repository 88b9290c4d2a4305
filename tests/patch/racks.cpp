#include "tests/patch/patching.h"

#include "addons/common/rackpatch.h"
#include "memapi/undostep.h"
#include "tests/events.h"
#include "widgets/controls/popup.h"

#include <QLabel>

namespace {

constexpr ParameterNamed inserts = "kPatchInInsertInput/kPatchIn";

class Rack : public PatchDesk {
public:
    explicit Rack(bool model48 = true)
        : PatchDesk("talvo2_inputpatch_addon") {
        setModel48(model48);
        for (const PatchRun& run : patches::channelEntries)
            for (int i = 0; i < run.size(); ++i)
                changeTogether(memory(),
                               std::vector<ParameterChange>{{*patches::destination({&run, 1}, i), 0}});
    }
    struct Patch {
        CPopup* popup;
        QLabel* name;
        RackPatchBinding* binding;
    };
    Patch add(RackPatchBinding::Direction direction, RackPatchBinding::Module module, int side, int rack) {
        auto *popup = new CPopup(&window), *unused = popup;
        auto* name = new QLabel(&window);
        auto* binding = new RackPatchBinding(window, *unused, *name, direction, module, side);
        binding->attach(memory());
        forms::View view;
        binding->offer(view, memory().MAPI_xtnd(nullptr)->MAPI_isModel48(nullptr));
        for (const auto& [low, high] : view.choices.begin()->removed) popup->removeMenuRange(low, high);
        binding->setRack(rack);
        return {popup, name, binding};
    }
    QWidget window;
};

TEST(RackPatches, offerWhatTheirModuleAndConsoleCanPatch) {
    using enum RackPatchBinding::Direction;
    using enum RackPatchBinding::Module;
    const struct {
        RackPatchBinding::Direction direction;
        RackPatchBinding::Module module;
        int large, small;
    } cases[] = {{Input, Equalizer, 76, 60},
                 {Output, Equalizer, 76, 60},
                 {Input, Effect, 103, 87},
                 {Output, Effect, 132, 100}};
    for (const bool model48 : {true, false}) {
        Rack rack(model48);
        for (const auto& each : cases)
            EXPECT_EQ(rack.add(each.direction, each.module, 0, 4).popup->labels().split(';').size(),
                      model48 ? each.large : each.small)
                << each.direction << each.module;
    }
}

TEST(RackPatches, goWhereTheyAreChosenTo) {
    Rack rack;
    const auto out = rack.add(RackPatchBinding::Output, RackPatchBinding::Equalizer, 1, 1);
    EXPECT_TRUE(out.name->isHidden());
    rack.set(inserts, 9, 108);
    rack.set(inserts, 4, 57);
    settle();
    EXPECT_EQ(out.popup->text(), "INS CH10");
    EXPECT_EQ(questionsDuring([&] { out.popup->setSelectionConfirm(5); }, {yes}),
              QStringList{"Change patch?\n[GEQ2] : INS CH10 -> INS CH5\n\n"
                          "SLOT1-1 is already patched to INS IN CH5"});
    EXPECT_EQ(rack.get(inserts, 4), 108);
    EXPECT_EQ(rack.get(inserts, 9), 0);
    settle();
    EXPECT_FALSE(out.name->isHidden());
    EXPECT_EQ(out.name->text().trimmed(), "ch 5");
    rack.memory().MAPI_performUndoRedo(true);
    EXPECT_EQ(rack.get(inserts, 4), 57);
    EXPECT_EQ(rack.get(inserts, 9), 108);
}

TEST(RackPatches, takeTheirSourceFromTheRackTheyShow) {
    constexpr ParameterNamed side = "kPatchOutRackSrc/kRackIn2";
    Rack rack;
    rack.set(side, 4, 3);
    rack.set(side, 5, 0);
    const auto in = rack.add(RackPatchBinding::Input, RackPatchBinding::Effect, 1, 4);
    EXPECT_EQ(in.popup->text(), "MIX3");
    EXPECT_EQ(questionsDuring([&] { in.popup->setSelectionConfirm(1); }, {no}),
              QStringList{"Change patch?\n[RACKIN 5R] : MIX3 -> MIX1"});
    EXPECT_EQ(questionsDuring([&] { in.popup->setSelectionConfirm(0); }, {no}),
              QStringList{"Change patch?\n[RACKIN 5R] : MIX3 -> NONE"});
    EXPECT_EQ(rack.get(side, 4), 3);
    in.binding->setRack(5);
    EXPECT_EQ(in.popup->text(), "NONE");
    EXPECT_EQ(questionsDuring([&] { in.popup->setSelectionConfirm(1); }, {}), QStringList());
    EXPECT_EQ(rack.get(side, 5), 1);
    EXPECT_EQ(rack.get(side, 4), 3);
}

TEST(PatchIndex, readsOnceHoweverMuchWasPatched) {
    Rack rack;
    const auto index = PatchIndex::of(rack.memory());
    settle();
    int reads = 0;
    QObject::connect(index.get(), &PatchIndex::changed, [&] { ++reads; });
    for (int channel = 0; channel < 48; ++channel) rack.set(inserts, channel, 57);
    settle();
    EXPECT_EQ(reads, 1);
    EXPECT_EQ(index->fedBy(57, patches::channelEntries).size(), 48u);
    EXPECT_EQ(index->fedBy(57, patches::channelEntries).front(), 56);
}

} // namespace
