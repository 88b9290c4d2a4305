/*
 * Reads and changes the items that go with a scene, such as links, comment, MIDI messages, date
 * and outputs. Setters turn their argument into a list of items for change, and getters hand read
 * a function that fetches the values. Both helpers choose the target in the same order: a record
 * that was passed in, else a library entry, else the live values for kNoEntry. Failures come back
 * as Mem codes.
 */
#include "console/SourceFiles/libraries/sceneitems.h"

#include "console/SourceFiles/mem_mixer.h"

#include <algorithm>

namespace {

// In bytes. The memory holds them as eight 32-bit parameters of kSceneComment, numbered 0 to 7.
constexpr int kCommentSize = 32;

std::int32_t get(const CMixerMemory& memory, Module module, int index, int parameter) {
    return memory[module].GetRawValue(index, parameter);
}

} // namespace

CLibraryBase& SceneItems::scenes() const { return *memory.library(kSceneLibrary); }

int SceneItems::read(const Scene& scene, const std::function<void()>& items) {
    // Declared before the context is chosen, so that it is still alive while items reads through
    // that context.
    const ClientScope client(memory);
    if (!scene.record.empty()) {
        if (scenes().kindOf(scene.record) < 0) return Mem::WrongSize;
        // Only a pointer is passed on, without a size, so kindOf has to accept the record first.
        // The values begin behind the header.
        memory.SetContext(scene.record.data() + kRecordHeaderSize);
    } else if (scene.entry != kNoEntry) {
        if (scene.entry < 0 || scene.entry > scenes().GetMaxNumber()) return Mem::OutOfRange;
        if (!scenes().IsEntryUsed(scene.entry)) return Mem::NotAvailable;
        if (const int result = memory.SelectEntryContext(scene.entry)) return result;
    }
    // Reached only with a valid target; after an error the getters leave the caller's variables as
    // they were.
    items();
    return Mem::Done;
}

// The same write function serves all three targets; for a record or an entry the scene library is
// given it to run. Only a change to an entry posts the event, and only there does force count.
int SceneItems::change(const Scene& scene, const Event& event, ChangeKinds kinds, const Items& items,
                       bool force, Origin origin) {
    const auto write = [&] {
        for (const Item& item : items) {
            const int result =
                memory[item.module].SetValueInternal(item.index, item.parameter, item.value, kinds, origin);
            // An item that already has its value is no failure. A real error ends the loop, and
            // nothing here takes back the items written before it.
            if (result && result != Mem::Unchanged) return result;
        }
        return Mem::Done;
    };
    if (!scene.record.empty())
        return scenes().kindOf(scene.record) < 0 ? Mem::WrongSize : scenes().ChangeImage(scene.record, write);
    if (scene.entry == kNoEntry) return write();
    const int result = scenes().ChangeScene(scene.entry, force, origin, write);
    if (result) return result;
    memory.post(event.event, kinds, {0, scene.entry, event.first, event.second});
    return Mem::Done;
}

// -- links --

int SceneItems::setLink(const Scene& scene, Module module, int library, MemEvent event, Link link,
                        ChangeKinds kinds) {
    // The range ends one past the last entry: if that is 99, then 100 is accepted and 101 refused.
    if (link.number < 0 || link.number > memory.library(library)->GetMaxNumber() + 1) return Mem::OutOfRange;
    return change(scene, {event, link.on, link.number}, kinds,
                  {{module, 0, kLinkOn, link.on}, {module, 0, kLinkNo, link.number}});
}

int SceneItems::getLink(const Scene& scene, Module module, Link& link) {
    return read(scene, [&] {
        link = {get(memory, module, 0, kLinkNo), get(memory, module, 0, kLinkOn) != 0};
    });
}

int SceneItems::SetInPatchLink(Scene scene, Link link, ChangeKinds kinds) {
    return setLink(scene, kSceneInPatchLink, kInputPatchLibrary, kSceneInPatchLinkSet, link, kinds);
}
int SceneItems::SetOutPatchLink(Scene scene, Link link, ChangeKinds kinds) {
    return setLink(scene, kSceneOutPatchLink, kOutputPatchLibrary, kSceneOutPatchLinkSet, link, kinds);
}
int SceneItems::SetHALink(Scene scene, Link link, ChangeKinds kinds) {
    return setLink(scene, kSceneHALink, kHeadAmpLibrary, kSceneHALinkSet, link, kinds);
}
int SceneItems::GetInPatchLink(Scene scene, Link& link) { return getLink(scene, kSceneInPatchLink, link); }
int SceneItems::GetOutPatchLink(Scene scene, Link& link) { return getLink(scene, kSceneOutPatchLink, link); }
int SceneItems::GetHALink(Scene scene, Link& link) { return getLink(scene, kSceneHALink, link); }

// -- texts, messages and times: a protected scene keeps them --

int SceneItems::SetComment(Scene scene, std::string_view text, ChangeKinds kinds) {
    if (text.size() > kCommentSize) return Mem::OutOfRange;
    // Starts as zeros, so a shorter text also overwrites the rest of a longer one before it. A
    // text of 32 bytes has no terminator.
    std::array<std::byte, kCommentSize> bytes = {};
    std::ranges::copy(std::as_bytes(std::span(text)), bytes.begin());
    Items words;
    // The first character goes into the highest byte: "ABCD" becomes 0x41424344.
    for (int i = 0; i < kCommentSize / 4; ++i)
        words.push_back({kSceneComment, 0, i, loadBigEndian<std::int32_t>(bytes.data() + 4 * i)});
    return change(scene, {kSceneCommentSet}, kinds, words, false, kFromRule);
}

int SceneItems::GetComment(Scene scene, std::string& text) {
    return read(scene, [&] {
        std::array<std::byte, kCommentSize + 1> bytes;
        memory[kSceneComment].ReadParamBlock(0, 0, kCommentSize / 4 - 1, bytes);
        // The text always comes out 32 characters long, with any padding zeros included; a caller
        // who wants the bare text must cut it at the first zero.
        text.assign(reinterpret_cast<const char*>(bytes.data()), kCommentSize);
    });
}

int SceneItems::SetMidiMessage(Scene scene, const Midi& midi, ChangeKinds kinds) {
    Items items;
    for (int i = 0; i < static_cast<int>(midi.messages.size()); ++i)
        items.push_back({kSceneMIDIMessage, i, 0, midi.messages[i]});
    items.push_back({kSceneMIDITx, 0, 0, midi.on});
    // The first number of the event is the size of the messages in bytes, not how many there are.
    return change(scene, {kSceneMidiSet, sizeof midi.messages, midi.on}, kinds, items, false);
}

int SceneItems::GetMidiMessage(Scene scene, Midi& midi) {
    return read(scene, [&] {
        for (int i = 0; i < static_cast<int>(midi.messages.size()); ++i)
            midi.messages[i] = static_cast<std::uint16_t>(get(memory, kSceneMIDIMessage, i, 0));
        midi.on = get(memory, kSceneMIDITx, 0, 0) != 0;
    });
}

int SceneItems::SetDateTime(Scene scene, const DateTime& time, ChangeKinds kinds) {
    Items items;
    for (int i = 0; i < static_cast<int>(time.size()); ++i) items.push_back({kSceneDateTime, i, 0, time[i]});
    // Packs three numbers into one for the event, as each needs only a byte: 23, 5, 7 gives
    // 0x170507. The two calls cover elements 0 to 2 and 3 to 5.
    const auto packed = [&](int first) { return time[first] << 16 | time[first + 1] << 8 | time[first + 2]; };
    return change(scene, {kSceneDateTimeSet, packed(0), packed(3)}, kinds, items, false);
}

int SceneItems::GetDateTime(Scene scene, DateTime& time) {
    return read(scene, [&] {
        for (int i = 0; i < static_cast<int>(time.size()); ++i)
            time[i] = static_cast<std::uint8_t>(get(memory, kSceneDateTime, i, 0));
    });
}

// -- outputs and machines --

bool SceneItems::isWithin(Module module, int index, int parameter, int value) const {
    const CElement& element = memory[module];
    // has must come first, so that a maximum is only asked for where the value exists. Mind the
    // order of arguments: has takes the index first, GetMaxValue the parameter.
    return element.has(index, parameter) && value >= 0 && value <= element.GetMaxValue(parameter, index);
}

int SceneItems::SetGPIOut(Scene scene, int port, int value, ChangeKinds kinds) {
    if (!isWithin(kSceneGPIOut, port, 0, value)) return Mem::OutOfRange;
    return change(scene, {kSceneGpiOutSet, port, value}, kinds, {{kSceneGPIOut, port, 0, value}});
}

int SceneItems::GetGPIOut(Scene scene, int port, int& value) {
    // The port is checked before the scene, because the function given to read has no way to
    // report a bad index.
    if (!memory[kSceneGPIOut].has(port, 0)) return Mem::OutOfRange;
    return read(scene, [&] { value = get(memory, kSceneGPIOut, port, 0); });
}

int SceneItems::SetRemoteTransport(Scene scene, Transport machine, ChangeKinds kinds) {
    // Both values are checked before either is written, so a bad transport value cannot leave a
    // new assignment behind on its own.
    if (!isWithin(kSceneRemoteTransport, 0, kRemoteAssign, machine.assign) ||
        !isWithin(kSceneRemoteTransport, 0, kRemoteTransport, machine.transport))
        return Mem::OutOfRange;
    return change(scene, {kSceneRemoteSet, machine.assign, machine.transport}, kinds,
                  {{kSceneRemoteTransport, 0, kRemoteAssign, machine.assign},
                   {kSceneRemoteTransport, 0, kRemoteTransport, machine.transport}});
}

int SceneItems::GetRemoteTransport(Scene scene, Transport& machine) {
    return read(scene, [&] {
        machine = {get(memory, kSceneRemoteTransport, 0, kRemoteAssign),
                   get(memory, kSceneRemoteTransport, 0, kRemoteTransport)};
    });
}
