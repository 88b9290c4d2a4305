// Acts on entries in the library windows, beside a console.
#include "tests/sync/desk.h"

#include "memapi/vocabulary.h"

#include <random>
#include <sstream>

namespace {

constexpr int kLiveScene = 512;
enum Focus { kHeadAmps = 1, kInPatch = 2 }; // what a scene's recall is limited to

class Entries : public testing::Test {
protected:
    Entries() { desk.goOnline(); }

    // Gives the object behind an entry, from the library or from a file. The tests act through its
    // properties: writing lib_store stores from the given target, lib_recall_lib recalls the
    // entry, lib_buffer carries the whole record, and lib_undo takes the last step back or,
    // written again, repeats it.
    QObject& entry(int kind, int number, bool inFile = false) {
        QObject* object = nullptr;
        EXPECT_EQ(desk.api->MAPI_libraryInfo(kind, number, &object, nullptr, inFile, 0), S_OK);
        return *object;
    }
    void select(int channel) { desk.set(kBackupKeySelect, kKeySelectSelCh, 0, channel); }
    using Mix = std::vector<ParamValue>;

    // All that sounds
    Mix mix() {
        desk.hearOfRecall();
        // Held for the whole copy, so that all values belong to one state. hearOfRecall() runs
        // before the lock is taken.
        const MemLocker lock(*desk.api);
        Mix values;
        for (int module = 0; module < kModuleCount; ++module) {
            const CElement& element = desk.api->image()[module];
            // An element that doesn't sound adds nothing. The rest comes in the same order each
            // time, and changed() relies on that.
            for (int p = 0; p < element.parameters() && isSound(element); ++p)
                for (int i = 0; i < element.instances(); ++i)
                    values.push_back({paramAddress(module, p, i), element.GetRawValue(i, p)});
        }
        return values;
    }
    // An input that comes back to its link group begins new distances there.
    static bool isSound(const CElement& element) {
        return element.area() == StorageArea::Scene && element.module() != kRP_Input_Fader;
    }
    // Where another one differs from the present one
    std::string changed(const Mix& other) {
        std::ostringstream all;
        const Mix now = mix();
        // Both lists were filled by the same loops, so the same index means the same parameter. A
        // difference reads module/parameter/instance=present,other, and an empty string means that
        // there is none.
        for (std::size_t i = 0; i < now.size(); ++i)
            if (const auto [module, parameter, instance] = now[i].at; now[i].value != other[i].value)
                all << module << '/' << parameter << '/' << instance << '=' << now[i].value << ','
                    << other[i].value << ' ';
        return all.str();
    }

    Desk desk;
};

using Properties = std::vector<std::pair<const char*, QVariant>>;

} // namespace

TEST_F(Entries, KeepWhatTheirRowShowsWhenTheyAreStoredAgain) {
    const Properties edits[] = {{{"lib_title", "Overture        "},
                                 {"lib_comment", "house lights out"},
                                 {"lib_focusrecall", 0x10},
                                 {"lib_fadetime_level_on", true}},
                                {{"lib_title", "Encore          "},
                                 {"lib_comment", ""},
                                 {"lib_focusrecall", 0},
                                 {"lib_fadetime_level_on", false}}};
    QObject &current = entry(kSceneLibrary, 5), &other = entry(kSceneLibrary, 6),
            &inFile = entry(kSceneLibrary, 5, true);
    // current is stored last, which makes it the scene that the present mix belongs to. The loop
    // below keeps this order.
    inFile.setProperty("lib_store", 0);
    other.setProperty("lib_store", 0);
    current.setProperty("lib_store", 0);
    for (const bool atConsole : {false, true})
        for (const Properties& edit : edits) {
            for (const auto& [name, value] : edit)
                for (QObject* scene : {&current, &other, &inFile}) scene->setProperty(name, value);
            EXPECT_EQ(desk.value(kBackupLibrary, kLibEditFlag, 0), 0);
            desk.quiet();
            // At the console only entry 5 of the library is stored again. The other two just have
            // to keep their edits.
            if (atConsole)
                desk.console.command("LibStr__", "SCENE___", {5, kLiveScene});
            else
                for (QObject* scene : {&inFile, &other, &current}) scene->setProperty("lib_store", 0);
            desk.quiet();
            for (const auto& [name, value] : edit)
                for (const QObject* scene : {&current, &other, &inFile})
                    EXPECT_EQ(scene->property(name), value) << name << atConsole;
            EXPECT_EQ(desk.difference(), "");
        }
}

// Whoever works on from a scene and stores that over another one doesn't mean the other's fades, nor that a
// new scene comes back as its neighbour did.
TEST_F(Entries, BringNothingIntoTheMixThatTheirRowDoesNotKeep) {
    const Properties waltz{
        {"lib_title", "Waltz           "}, {"lib_comment", "band only"}, {"lib_focusrecall", kInPatch}};
    const Properties blank{{"lib_title", QString(16, ' ')}, {"lib_comment", ""}, {"lib_focusrecall", 0}};
    const auto isFading = [&] { return desk.value(kSceneFadeTimeEnable, kFadeLevelOn, 0) != 0; };
    // While online the console's own flag counts too, so an edit known to either side is seen.
    const auto isEdited = [&] {
        return desk.value(kBackupLibrary, kLibEditFlag, 0) ||
               (desk.api->fullyOnline() && desk.console.value({kBackupLibrary, kLibEditFlag, 0}));
    };
    int level = 300;
    for (const bool online : {true, false}) {
        // The desk doesn't go online again, so the rounds with the console have to come first.
        if (!online) desk.api->leaveConsole();
        for (const bool fades : {true, false})
            for (const bool inFile : {false, true}) {
                SCOPED_TRACE(testing::Message() << online << fades << inFile);
                QObject &other = entry(kSceneLibrary, 5, inFile), &current = entry(kSceneLibrary, 6),
                        &fresh = entry(kSceneLibrary, 7, inFile);
                desk.set(kSceneFadeTimeEnable, kFadeLevelOn, 0, fades);
                // current comes last, so that the mix belongs to entry 6 when entry 5 is stored
                // over.
                other.setProperty("lib_store", 0);
                current.setProperty("lib_store", 0);
                for (const auto& [name, value] : waltz) other.setProperty(name, value);
                // The row gets the opposite of the mix. After the store it has to show the fades
                // of the mix, while title, comment and focus remain those of the row.
                other.setProperty("lib_fadetime_level_on", !fades);
                for (const auto& [scene, row] : {std::pair(&other, &waltz), {&fresh, &blank}}) {
                    // Moved before each store, so that the mix has something new that the store
                    // can settle.
                    desk.set(kInputFader, kFader, 3, ++level);
                    scene->setProperty("lib_store", 0);
                    for (const auto& [name, value] : *row) EXPECT_EQ(scene->property(name), value) << name;
                    EXPECT_EQ(scene->property("lib_fadetime_level_on"), fades);
                    EXPECT_EQ(isFading(), fades);
                    desk.quiet();
                    // Storing into the library settles the edit. Storing into a file doesn't, and
                    // the scene still counts as edited.
                    EXPECT_EQ(isEdited(), inFile);
                }
                if (!inFile) { // the new one sounds, and another one is pasted onto it
                    current.setProperty("lib_fadetime_level_on", !fades);
                    fresh.setProperty("lib_clear_undo", true);
                    fresh.setProperty("lib_buffer", current.property("lib_buffer"));
                    // Looks three times: after the paste, after it is taken back and after it is
                    // repeated. The mix keeps its own fades throughout, although the pasted record
                    // has the opposite.
                    for (int undo = 0; undo < 3; ++undo, fresh.setProperty("lib_undo", true))
                        EXPECT_EQ(isFading(), fades) << undo;
                }
                if (online) {
                    if (desk.hasPending()) desk.synchronise(true);
                    EXPECT_EQ(desk.difference(), "");
                }
                // Entry 7 has to be empty again for the next round, which expects a blank title,
                // no comment and no focus there.
                fresh.setProperty("lib_clear", true);
            }
    }
}

// Other settings may have been changed in another window since, and stay as they are, also when the edit is
// taken back.
TEST_F(Entries, BringToLifeOnlyWhatIsEditedInTheirRow) {
    QObject& current = entry(kSceneLibrary, 5);
    current.setProperty("lib_store", 0);
    current.setProperty("lib_clear_undo", true);
    const auto fading = [&] { return desk.value(kSceneFadeTimeEnable, kFadeLevelOn, 0); };
    // Set after the store, so that the mix now differs from the entry in both settings. A row that
    // brought its whole record to life would put the stored values back.
    desk.set(kSceneFadeTimeEnable, kFadeLevelOn, 0, 1);
    desk.set(kSceneFocusRecallMaster, kFocusRecallMode, 0, kInPatch);
    // The second undo repeats what the first took back, so the comment ends as edited. Neither
    // direction may carry the stored fades or focus into the mix.
    for (const auto& [name, value] : Properties{{"lib_title", "Renamed         "},
                                                {"lib_comment", "house lights out"},
                                                {"lib_undo", true},
                                                {"lib_undo", true}}) {
        current.setProperty(name, value);
        EXPECT_EQ(fading(), 1) << name;
        EXPECT_EQ(desk.value(kSceneFocusRecallMaster, kFocusRecallMode, 0), kInPatch) << name;
    }
    // The focus is what is edited this time, so it goes into the mix, and the fades still stay on.
    current.setProperty("lib_focusrecall", kHeadAmps);
    EXPECT_EQ(fading(), 1);
    EXPECT_EQ(desk.value(kSceneFocusRecallMaster, kFocusRecallMode, 0), kHeadAmps);
    EXPECT_EQ(desk.difference(), "");

    current.setProperty("lib_clear_undo", true);
    current.setProperty("lib_store", 0);
    EXPECT_EQ(current.property("lib_fadetime_level_on"), true);
    EXPECT_EQ(current.property("lib_title"), "Renamed         ");
    EXPECT_EQ(desk.difference(), "");
    // This takes back the store: the row shows no fades again, while the mix keeps them.
    current.setProperty("lib_undo", true);
    EXPECT_EQ(current.property("lib_fadetime_level_on"), false);
    EXPECT_EQ(fading(), 1);
}

// A recall does what the row of its scene shows, wherever that was set.
TEST_F(Entries, RecallWhatTheirFocusShows) {
    enum Road { InTheList, InAFile, StoredAgainInAFile, StoredAgain };
    for (const Road road : {InTheList, InAFile, StoredAgainInAFile, StoredAgain})
        for (const bool focused : {true, false}) {
            SCOPED_TRACE(road);
            SCOPED_TRACE(focused);
            const bool inFile = road == InAFile || road == StoredAgainInAFile;
            QObject &scene = entry(kSceneLibrary, 5), &other = entry(kSceneLibrary, 6),
                    &edited = entry(kSceneLibrary, 5, inFile);
            // The mix, and then the row of the scene, first get the opposite of the focus under
            // test. A recall that followed either of them would give the wrong result below.
            desk.set(kSceneFocusRecallMaster, kFocusRecallMode, 0, focused ? 0 : kInPatch);
            desk.set(kInputFader, kFader, 3, 100);
            desk.set(kPatchInInput, kPatchIn, 3, 11);
            scene.setProperty("lib_store", 0);
            scene.setProperty("lib_focusrecall", focused ? 0 : kInPatch);
            // Makes entry 6 the present scene, so that the focus is then edited in the row of a
            // scene that isn't live.
            other.setProperty("lib_store", 0);
            // The file gets the whole record, is edited there, and gives it back below to the
            // entry that is recalled.
            if (inFile) edited.setProperty("lib_buffer", scene.property("lib_buffer"));
            edited.setProperty("lib_focusrecall", focused ? kInPatch : 0);
            if (road == StoredAgain || road == StoredAgainInAFile) {
                // The mix has the opposite focus when the entry is stored again, and the one in
                // the row has to win.
                desk.set(kSceneFocusRecallMaster, kFocusRecallMode, 0, focused ? 0 : kInPatch);
                edited.setProperty("lib_store", 0);
            }
            if (inFile) scene.setProperty("lib_buffer", edited.property("lib_buffer"));
            EXPECT_EQ(scene.property("lib_focusrecall"), focused ? kInPatch : 0);

            desk.set(kInputFader, kFader, 3, 200);
            desk.set(kPatchInInput, kPatchIn, 3, 22);
            scene.setProperty("lib_recall_lib", 0);
            // With the focus on the patch, only the patch comes back, to 11, and the fader stays
            // at 200. Without a focus both return to what was stored, 100 and 11.
            EXPECT_EQ(desk.value(kInputFader, kFader, 3), focused ? 200 : 100);
            EXPECT_EQ(desk.value(kPatchInInput, kPatchIn, 3), 11);
            EXPECT_EQ(desk.difference(), "");
        }
}

// Of every library and from every kind of source, here and in a file. What sounds stays as it is, and so does
// what an effect is called in its rack.
TEST_F(Entries, TellWhatTheyWereStoredFrom) {
    constexpr int gate = 1, second = 1;
    // The constant mix hides the member function of that name, which is why it is called with
    // this-> below.
    constexpr int mix = kFirstMix + 2, matrix = kFirstMatrix + 1, right = kFirstStereo + 1;
    desk.set(kInputDynamics1, kDynaType, 4, gate);
    desk.set(kInputDynamics2, kDynaType, 4, kDeEsser);
    desk.set(kMixDynamics, kDynaType, 2, kExpander);
    desk.set(kMatrixDynamics, kDynaType, 1, kHardCompander);
    desk.set(kStereoDynamics, kDynaType, 1, kSoftCompander);
    desk.set(kRackMount, kRackMountType, 1, kTwoGEQ15);
    desk.set(kEffect, kEffectType, 2, 8);
    desk.set(kEffect, kTitle1, 2, 0x48616C6C);
    constexpr int socket = 9; // that the channel is patched to
    // Phantom and gain belong to the socket, not to the channel. They are set at socket 9, so
    // lib_ha_phantom can only be true for the stored channel if its patch was followed.
    desk.set(kPatchInInput, kPatchIn, 4, patches::LocalIns + socket);
    desk.set(kInputHA, kHAPhantom, socket, 1);
    desk.set(kInputHA, kHAGain, socket, 33);
    desk.quiet(); // the console has told with which settings the types begin there
    // target says where to store from, with libraryTarget() naming the channel and, for dynamics,
    // which of its two. type is what lib_type has to read afterwards: for output channels 0 for a
    // mix, 1 for a matrix, and 2 for both stereo and mono.
    const struct {
        int kind, target, type;
    } sources[] = {{kSceneLibrary, 0, 0},
                   {kInputChannelLibrary, libraryTarget(4), 0},
                   {kOutputChannelLibrary, libraryTarget(mix), 0},
                   {kOutputChannelLibrary, libraryTarget(matrix), 1},
                   {kOutputChannelLibrary, libraryTarget(right), 2},
                   {kOutputChannelLibrary, libraryTarget(kFirstMono), 2},
                   {kInputEQLibrary, libraryTarget(4), 0},
                   {kOutputEQLibrary, libraryTarget(matrix), 0},
                   {kDynamicsLibrary, libraryTarget(4), gate},
                   {kDynamicsLibrary, libraryTarget(4, second), kDeEsser},
                   {kDynamicsLibrary, libraryTarget(mix), kExpander},
                   {kDynamicsLibrary, libraryTarget(matrix), kHardCompander},
                   {kDynamicsLibrary, libraryTarget(right), kSoftCompander},
                   {kGEQLibrary, libraryTarget(0), 0},
                   {kGEQLibrary, libraryTarget(1), 1},
                   {kEffectLibrary, libraryTarget(2), 8}};
    for (const auto& [kind, target, type] : sources) {
        SCOPED_TRACE(kind);
        SCOPED_TRACE(target);
        // The last place of each library is used. copy takes the one before it, so that it doesn't
        // overwrite inFile.
        const int number = desk.library(kind).GetMaxNumber();
        QObject &here = entry(kind, number), &inFile = entry(kind, number, true),
                &copy = entry(kind, number - 1, true);
        const Mix before = this->mix();
        // here has to come first, since copy is filled with its record and not from the mix. A
        // pasted entry must then tell the same type and take the same edits as a stored one.
        for (QObject* each : {&here, &inFile, &copy}) {
            each->setProperty(each == &copy ? "lib_buffer" : "lib_store",
                              each == &copy ? here.property("lib_buffer") : target);
            EXPECT_EQ(each->property("lib_recallstoreerr"), "");
            for (const auto& [name, value] :
                 Properties{{"lib_title", "Stored          "}, {"lib_protect", true}}) {
                each->setProperty(name, value);
                EXPECT_EQ(each->property(name), value) << name;
            }
            EXPECT_EQ(each->property("lib_type"), type);
            EXPECT_EQ(each->property("lib_ha_phantom"), kind == kInputChannelLibrary);
            each->setProperty("lib_protect", false);
            EXPECT_EQ(each->property("lib_protect"), false);
        }
        if (kind == kSceneLibrary) continue; // it has the time, and tells which patches go with it
        EXPECT_EQ(changed(before), "");
        // Stored from the same source and edited alike, the two records have to agree byte for
        // byte.
        EXPECT_EQ(inFile.property("lib_buffer"), here.property("lib_buffer"));
    }
    EXPECT_EQ(desk.difference(), "");
}

// A recall leaves its title behind.
TEST_F(Entries, AreNotNamedAfterTheOneRecalledLast) {
    QObject &kick = entry(kInputEQLibrary, 60), &snare = entry(kInputEQLibrary, 61);
    for (QObject* curve : {&kick, &snare}) curve->setProperty("lib_store", 0);
    kick.setProperty("lib_title", "Kick EQ");
    snare.setProperty("lib_title", "Snare EQ");
    // Leaves Kick EQ as the title recalled last. The store that follows takes the curve but not
    // this title, so entry 61 is still called Snare EQ.
    kick.setProperty("lib_recall_lib", 0);
    snare.setProperty("lib_store", 0);
    EXPECT_EQ(snare.property("lib_title").toString().trimmed(), "Snare EQ");
    // Recalled once more, so that another entry's title is at hand when the empty places are
    // filled. They have to stay without a title, in the file and in the library.
    kick.setProperty("lib_recall_lib", 0);
    for (const bool inFile : {true, false}) {
        entry(kInputEQLibrary, 62, inFile).setProperty("lib_store", 0);
        EXPECT_EQ(entry(kInputEQLibrary, 62, inFile).property("lib_title").toString().trimmed(), "");
    }
    EXPECT_EQ(desk.difference(), "");
}

// One click replaces a live channel with all that belongs to it; one brings it back.
TEST_F(Entries, GiveBackWhatTheirRecallHasReplaced) {
    constexpr int stereoDelay = 8, group = 3;
    desk.set(kEffect, kEffectType, 0, stereoDelay);
    desk.set(kEffect, kEffectParam1, 0, 4321);
    desk.set(kEffect, kEffectParam1 + 2, 0, 17);
    desk.set(kRackMount, kRackMountType, 0, kGEQ31);
    desk.set(kGEQ, kGEQGainL1, 0, 20);
    // Inputs 4 and 9 share a group, so a recall into 4 can reach 9 as well, and undo has to bring
    // back both.
    for (const int input : {4, 9}) desk.set(kGroupID_Input, kGroupID, input, group);
    for (const int p : {kEQ1G, kEQ2G, kEQ4G}) desk.set(kInputEQ, p, 4, 40 + p);
    desk.set(kInputFader, kFader, 4, 700);
    desk.set(kInputDynamics1, kDynaType, 4, 2);
    desk.set(kMixEQ, kEQ1G, 2, 55);
    desk.set(kMixFader, kFader, 2, 600);
    desk.quiet();
    desk.console.setValue({kInputFader, kFader, 4}, 650);
    desk.console.setValue({kMixFader, kFader, 2}, 550);
    EXPECT_EQ(desk.synchronise(false), S_OK); // brings the faders without their mirrors
    const struct {
        int kind, entry, channel;
    } recalls[] = {{kInputChannelLibrary, 0, 4}, {kOutputChannelLibrary, 0, 58}, {kInputEQLibrary, 3, 4},
                   {kOutputEQLibrary, 2, 58},    {kDynamicsLibrary, 2, 4},       {kGEQLibrary, 0, 4},
                   {kEffectLibrary, 1, 4}};
    desk.set(kBackupKeySelect, kKeySelectGEQ, 0, 1);
    // While one of the console's answers is overdue, the key does nothing yet.
    const auto press = [&](bool undo) {
        EXPECT_TRUE(eventually([&] { return desk.api->MAPI_performUndoRedo(undo) == S_OK; }));
    };
    for (const auto& [kind, number, channel] : recalls) {
        SCOPED_TRACE(kind);
        select(channel);
        desk.quiet();
        const auto before = mix();
        QObject& preset = entry(kind, number);
        preset.setProperty("lib_recall_lib", 0);
        desk.quiet(); // the key waits for what the console has made of it
        const auto recalled = mix();
        // If the recall changed nothing, the undo below would prove nothing.
        EXPECT_NE(changed(before), "");
        press(true);
        EXPECT_EQ(changed(before), "");
        press(false);
        EXPECT_EQ(changed(recalled), "");
        EXPECT_EQ(desk.difference(), "");
        // The redo has put the recall in place again, so the entry's own undo has the same step to
        // take as the key had.
        preset.setProperty("lib_undo", true);
        EXPECT_EQ(changed(before), "");
        EXPECT_EQ(desk.difference(), "");
        preset.setProperty("lib_clear_undo", true);
    }
}

// UNDO takes back the same step as Ctrl+Z, and is lit as long as the recall comes next there.
TEST_F(Entries, UndoOfARecallIsLitWhileItIsTheNewestAct) {
    select(4);
    desk.set(kInputEQ, kEQ1G, 4, 40);
    QObject& preset = entry(kInputEQLibrary, 3);
    const auto isLit = [&] { return preset.property("lib_has_undo").toBool(); };
    preset.setProperty("lib_recall_lib", 0);
    desk.quiet();
    EXPECT_TRUE(isLit());
    // Now another act comes next for the key, so the light goes out although the recalled values
    // are still there.
    desk.set(kInputFader, kFader, 0, 500);
    EXPECT_FALSE(isLit()) << "after another act";
    desk.hearOfRecall();
    desk.api->MAPI_performUndoRedo(true);
    EXPECT_TRUE(isLit()) << "which was taken back";
    const auto recalled = mix();
    // The first press takes the recall back and the second repeats it. The light stays on in
    // between, since the button can still act.
    for (int i = 0; i < 2; ++i) {
        preset.setProperty("lib_undo", true);
        EXPECT_TRUE(isLit());
    }
    EXPECT_EQ(changed(recalled), "");
    // Here the key takes the recall back, not the button, and the light has to go out.
    desk.api->MAPI_performUndoRedo(true);
    EXPECT_FALSE(isLit()) << "or it would recall the preset";
}

TEST_F(Entries, UndoTakesBackWhatWasRecalledTwice) {
    select(4);
    desk.set(kInputEQ, kEQ1G, 4, 40);
    for (const bool online : {true, false}) {
        if (!online) desk.api->leaveConsole();
        const auto before = mix();
        QObject& preset = entry(kInputEQLibrary, 3);
        for (int i = 0; i < 2; ++i) preset.setProperty("lib_recall_lib", 0);
        const auto recalled = mix();
        EXPECT_NE(changed(before), "");
        // One undo goes back past both recalls, the next brings the preset again, and the third
        // ends at the start. The round without the console therefore begins with a mix that the
        // preset can change.
        for (const auto* const wanted : {&before, &recalled, &before}) {
            EXPECT_TRUE(preset.property("lib_has_undo").toBool());
            preset.setProperty("lib_undo", true);
            EXPECT_EQ(changed(*wanted), "");
        }
    }
}

// Another type begins with values of its own, and what belongs together in an effect follows from each.
TEST_F(Entries, GiveBackATunedEffectOfAnyType) {
    constexpr int presets = 48, unit = 0;
    std::mt19937 chance(1);
    for (int preset = 1; preset <= presets; ++preset) {
        desk.api->MAPI_recallEffectLibrary(preset, unit);
        desk.hearOfRecall();
        for (int parameter = kEffectBPM; parameter < desk.api->MAPI_numParameters(kEffect, nullptr);
             ++parameter) {
            const int lowest = desk.api->MAPI_minValue(kEffect, short(parameter), unit, nullptr),
                      highest = desk.api->MAPI_maxValue(kEffect, short(parameter), unit, nullptr);
            // A parameter with a single possible value is left out as well. The remainder is taken
            // of the span plus one, so that the highest value can occur too: 0 to 10 gives 11
            // outcomes.
            if (parameter != kEffectType && parameter != kEffectUtility && highest > lowest)
                desk.set(kEffect, parameter, unit, lowest + int(chance() % unsigned(highest - lowest + 1)));
        }
        const auto tuned = mix();
        // Recalls the next preset over the tuned one, with 48 followed by 1.
        desk.api->MAPI_recallEffectLibrary(preset % presets + 1, unit);
        EXPECT_NE(changed(tuned), "");
        desk.api->MAPI_performUndoRedo(true);
        EXPECT_EQ(changed(tuned), "") << preset;
    }
    EXPECT_EQ(desk.difference(), "");
}

TEST_F(Entries, GiveBackTunedDynamicsOfAnotherType) {
    for (const int parameter : {kDynaThreshold, kDynaAttack, kDynaRange})
        desk.set(kInputDynamics1, parameter, 4, 7);
    const auto tuned = mix();
    EXPECT_EQ(desk.api->MAPI_recallDynamicsLibrary(kCompressor, 4, 0), S_OK);
    EXPECT_NE(changed(tuned), "");
    desk.api->MAPI_performUndoRedo(true);
    EXPECT_EQ(changed(tuned), "");
    EXPECT_EQ(desk.difference(), "");
}

// On each road that a user has. The console asks nobody for the right to what it is told.
TEST_F(Entries, AreSafeFromAGuestWithoutRights) {
    const std::pair<int, int> own[] = {{kSceneLibrary, 5}, {kInputEQLibrary, 60}};
    // Stored before the rights are withdrawn, since it would be refused afterwards.
    for (const auto& [kind, number] : own) entry(kind, number).setProperty("lib_store", 0);
    // Changes the curve after it was stored, so that a recall that got through would show in the
    // mix.
    desk.set(kInputEQ, kEQ1G, 0, 50);
    // Withdraws the guest's right for each key in this range. Only then does the level change,
    // which makes the present user the guest.
    for (int key = kUK_CurrentScene_Load; key <= kUK_LibraryList_Store_Clear; ++key)
        desk.console.edit({key, kGuestKey, 0}, 0);
    desk.console.edit({kUK_UserLevel, kUserLevel, 0}, 1);
    desk.quiet();
    // Drops what the setup has sent, so that the list at the end holds only what the guest's
    // attempts cause.
    desk.console.forget();
    const auto before = mix();
    for (const auto& [kind, number] : own) {
        QObject &used = entry(kind, number), &empty = entry(kind, number + 1);
        const QByteArray record = used.property("lib_buffer").toByteArray();
        for (const auto& [name, value] : Properties{{"lib_store", 0},
                                                    {"lib_recall_lib", 0},
                                                    {"lib_clear", true},
                                                    {"lib_title", "Mine"},
                                                    {"lib_protect", true},
                                                    {"lib_comment", "Mine"},
                                                    {"lib_focusrecall", 1},
                                                    {"lib_tx_on", true},
                                                    {"lib_buffer", QByteArray()}}) {
            if (used.metaObject()->indexOfProperty(name) < 0) continue;
            used.setProperty(name, value);
            // A refused write shows in two ways: the error text is set, and the record is the same
            // as before, even after an empty one was written to it.
            EXPECT_EQ(used.property("lib_recallstoreerr"), "The present user may not do this.") << name;
            EXPECT_EQ(used.property("lib_buffer").toByteArray(), record) << name;
        }
        // An empty place refuses both a pasted record and a store, and stays invalid.
        empty.setProperty("lib_buffer", record);
        empty.setProperty("lib_store", 0);
        EXPECT_FALSE(empty.property("lib_valid").toBool());
    }
    EXPECT_EQ(desk.api->MAPI_recallLibrary(kInputEQLibrary, 3, 0, 0), E_FAIL);
    EXPECT_EQ(desk.api->MAPI_recallEffectLibrary(5, 0), E_FAIL);
    EXPECT_EQ(changed(before), "");
    desk.quiet();
    EXPECT_EQ(desk.console.messages(), QList<QByteArray>());
}

// The right to recall entries is none to change a channel, and a part of an entry helps nobody.
TEST_F(Entries, AreRecalledAsAWholeOrNotAtAll) {
    constexpr int input = 7;
    desk.set(kInputEQ, kEQ1G, input, 50);
    // Only the processing of input 7 is withdrawn, not the right to the libraries. The refusal
    // therefore comes from the channel that would change.
    desk.console.edit({kUK_Input_Processing, kGuestKey, input}, 0);
    desk.console.edit({kUK_UserLevel, kUserLevel, 0}, 1);
    desk.quiet();
    desk.console.forget();
    for (const int kind : {kInputEQLibrary, kInputChannelLibrary})
        EXPECT_EQ(desk.api->MAPI_recallLibrary(kind, kind == kInputEQLibrary ? 3 : 0, input, 0), E_FAIL);
    desk.quiet();
    // Nothing was sent, so no part of the channel preset has reached the console either.
    EXPECT_EQ(desk.console.messages(), QList<QByteArray>());
    EXPECT_EQ(desk.difference(), "");
}
