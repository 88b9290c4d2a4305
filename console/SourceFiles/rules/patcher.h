#pragma once

class CMixerMemory;

// The graph of the ports that the patch values connect.
class CPatcher {
public:
    enum class Side { Input, Output };
    explicit CPatcher(Side side)
        : side(side) {}

    // Makes the graph follow the patch values that the memory holds.
    void SyncFromMemory(CMixerMemory& memory);

private:
    [[maybe_unused]] Side side;
};
