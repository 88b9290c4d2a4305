#pragma once

class CMixerMemory;

// Link groups of channels, and copying, pasting, moving and clearing a channel.
class CChannelCopyPaste {
public:
    explicit CChannelCopyPaste(CMixerMemory& memory)
        : memory(memory) {}

private:
    [[maybe_unused]] CMixerMemory& memory;
};
