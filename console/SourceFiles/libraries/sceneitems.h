#pragma once

#include "console/SourceFiles/libraries/library.h"

#include "console/SourceFiles/mem_events.h"

#include <array>

// What a scene carries besides the mix, read and changed without a recall.
//
// A scene is named by its entry, kNoEntry for the live one, or is a record that belongs to no entry. Only
// changes of stored scenes are announced.
class SceneItems {
public:
    explicit SceneItems(CMixerMemory& memory)
        : memory(memory) {}

    class Scene {
    public:
        Scene(int entry)
            : entry(entry) {}
        Scene(std::span<std::byte> record)
            : record(record) {}

        const int entry = kNoEntry;
        const std::span<std::byte> record;
    };

    // An entry of the input patch, output patch or head amp library that is recalled with the scene. The
    // number counts from 1.
    struct Link {
        int number = 0;
        bool on = false;
    };
    struct Midi {
        std::array<std::uint16_t, 20> messages = {};
        bool on = false;
    };
    struct Transport {
        int assign = 0, transport = 0;
    };
    using DateTime = std::array<std::uint8_t, 6>;

    int SetInPatchLink(Scene, Link, ChangeKinds);
    int SetOutPatchLink(Scene, Link, ChangeKinds);
    int SetHALink(Scene, Link, ChangeKinds);
    int SetComment(Scene, std::string_view text, ChangeKinds); // up to 32 characters
    int SetMidiMessage(Scene, const Midi&, ChangeKinds);
    int SetDateTime(Scene, const DateTime&, ChangeKinds);
    int SetGPIOut(Scene, int port, int value, ChangeKinds);
    int SetRemoteTransport(Scene, Transport, ChangeKinds);

    // The getters return the same codes as the setters, and leave the result alone when there is none.
    int GetInPatchLink(Scene, Link&);
    int GetOutPatchLink(Scene, Link&);
    int GetHALink(Scene, Link&);
    int GetComment(Scene, std::string& text); // 32 characters
    int GetMidiMessage(Scene, Midi&);
    int GetDateTime(Scene, DateTime&);
    int GetGPIOut(Scene, int port, int& value);
    int GetRemoteTransport(Scene, Transport&);

private:
    struct Item {
        Module module;
        int index, parameter;
        std::int32_t value;
    };
    using Items = std::vector<Item>;
    struct Event {
        MemEvent event;
        int first = 0, second = 0;
    };

    CLibraryBase& scenes() const;
    int read(const Scene&, const std::function<void()>& items);
    // force: even in a protected scene.
    int change(const Scene&, const Event&, ChangeKinds, const Items&, bool force = true, Origin = kFromRule);
    int setLink(const Scene&, Module, int library, MemEvent, Link, ChangeKinds);
    int getLink(const Scene&, Module, Link&);
    bool isWithin(Module, int index, int parameter, int value) const;

    CMixerMemory& memory;
};
