/*
 * Times saving and loading a session file full of scenes. Session fills the scene library, names
 * the document and saves it once, so that load_session finds a file and save_session overwrites
 * one.
 */
#include "bench/fixture.h"
#include "console/link/document.h"

#include <benchmark/benchmark.h>

#include <QTemporaryDir>

namespace {

// A session of 300 scenes that differ, with its file.
class Session : public Running {
public:
    Session() {
        storeScenes();
        // The name comes first, since the save that follows is given none.
        document().DSL_setDocumentName(folder.filePath("show.KTD"));
        document().DSL_save(nullptr, 0);
    }
    CorvanIMemAPIQObject& document() { return api->document(); }

private:
    void storeScenes() {
        const MemLocker lock(*api);
        CLibraryBase& scenes = *api->image().library(0);
        for (int entry = 1; entry <= scenes.GetMaxNumber(); ++entry) {
            // Each scene differs from the one before: entry 50, for example, sets channel 50 % 48
            // = 2 to 50 before it is stored.
            api->MAPI_setValue(kInputFader, kFader, short(entry % 48), entry, Change::All, 0);
            scenes.Store(0, 0, entry, Change::All);
        }
    }

    // QTemporaryDir deletes the folder and the file in it when the session is destroyed.
    QTemporaryDir folder;
};

void save_session(benchmark::State& state) {
    Session session;
    for (auto _ : state)
        if (session.document().DSL_save(nullptr, 0) != S_OK) state.SkipWithError("not saved");
}

void load_session(benchmark::State& state) {
    Session session;
    const QString name = session.document().DSL_documentName();
    for (auto _ : state)
        if (session.document().DSL_loadFile(nullptr, name) != S_OK) state.SkipWithError("not loaded");
}

BENCHMARK(save_session)->Unit(benchmark::kMillisecond);
BENCHMARK(load_session)->Unit(benchmark::kMillisecond);

} // namespace
