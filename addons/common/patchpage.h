#pragma once

#include "addons/common/editorwindow.h"
#include "addons/common/patchconfirm.h"
#include "memapi/patchindex.h"

#include <array>
#include <span>

class CGrid;
class PatchGrid;

// One grid of a patch page. Its rows are channels. Either they feed the ports in the columns, which then are
// the destinations that are patched; or the rows are the destinations, fed by one of the ports.
struct PatchGridSpec {
    enum Direction { ToPorts, FromPorts };
    Direction direction;
    std::span<const PatchRun> destinations;
    int firstPort;       // in the texts of output ports, or input ports
    int firstSource;     // what the first row's signal is called as a source
    const char* picture; // of the column heads
    const char* title = nullptr;
    const char* disabled = nullptr; // cells that can't be patched, as CGrid takes them
};

// Where inserts go and where they come back from.
constexpr std::array<PatchGridSpec, 2> insertGrids(std::span<const PatchRun> returns, int firstSource,
                                                   const char* outPicture, const char* inPicture) {
    constexpr int firstSlot = patches::omniOutputs.size() + 1;
    return {{{PatchGridSpec::ToPorts, patches::insertPorts, firstSlot, firstSource, outPicture, "INSERT OUT"},
             {PatchGridSpec::FromPorts, returns, patches::SlotIns, firstSource, inPicture, "INSERT IN"}}};
}

struct PatchPageSpec {
    const char* name;
    const char* title;
    unsigned kinds; // of channels in the rows
    std::span<const PatchGridSpec> grids;
    bool withMonitors = false;
};

// One or two patch grids side by side, with the channels and their names in front. A click patches, another
// one on the same cell takes the patch away.
class PatchPage : public EditorWindow {
public:
    PatchPage(AddOn& addOn, const PatchPageSpec& spec);

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;

    // The controls at the right of a grid's title.
    virtual QWidget* makeTools() { return nullptr; }

private:
    struct Row {
        int channel;
        QWidget* label;
        QWidget* name;
    };

    void build();
    QWidget* makeFrame(const PatchGridSpec& grid);
    QWidget* makeRowHeads();
    void addDestinations(const PatchGridSpec& spec, CGrid& grid);
    void paint(const Row& row, bool lit);
    void ask(const PatchGridSpec& spec, CGrid* grid, int destination, int source);
    std::optional<NSPatchCommon::PatchChange> change(const PatchGridSpec& spec, int row,
                                                     const IMemAPI::TSingleBaseAddress& at, int port,
                                                     int source) const;

    bool isInput() const;
    QColor colour() const;
    std::vector<int> portsOf(const PatchGridSpec& spec) const;

    const PatchPageSpec& spec;
    QWidget* content = nullptr;
    bool model48 = true;
    std::vector<Row> rows;
    std::vector<PatchGrid*> grids;
};
