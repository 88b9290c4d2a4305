#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/files/userkeyfile.h"
#include "console/link/heldturns.h"
#include "console/link/libraries/libraryinfo.h"
#include "console/link/meters/meterrelay.h"
#include "console/link/movingfaders.h"
#include "console/link/questions.h"
#include "console/link/recalledvalues.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/effects/effectrules.h"
#include "memapi/simplenotifier.h"
#include "platform/services.h"
#include "utilities/userdialogs.h"

CorvanCMixerMemory::CorvanCMixerMemory(CorvanIMemAPI& api)
    : api(api) {
    Init();
    Reset(true);
    startEffectRules(*this);
    for (const MemEvent event : {kChannelsPaired, kChannelsUnpaired})
        events(event).add(Change::All, [](const MemEventRecord& record) {
            static_cast<CorvanCMixerMemory*>(record.memory)->api.handlePairing(record);
        });
    events(kChangeRefused).add(Change::All, [](const MemEventRecord& record) {
        postToGui(&static_cast<CorvanCMixerMemory*>(record.memory)->api.document(),
                  [] { UserDialogs::current().hint("The present user may not change this."); });
    });
    for (const MemEvent event : LibraryLink::events())
        events(event).add(Change::All, [](const MemEventRecord& record) {
            static_cast<CorvanCMixerMemory*>(record.memory)->api.libraryLink().handle(record);
        });
}

bool CorvanCMixerMemory::hasUser() const { return api.fullyOnline(); }

CorvanIMemAPI::CorvanIMemAPI(const LinkTimes& times)
    : IMemAPIxtnd(times) {
    initialize();
    companion = documentObject = new CorvanIMemAPIQObject(*this);
    theSynchronizer = std::make_unique<Synchronizer>(*this);
    theLibraryLink = std::make_unique<LibraryLink>(*this);
    theBlocks = std::make_unique<BlockReception>();
    theQuestions = std::make_unique<Questions>(*this);
    theRecalledValues = std::make_unique<RecalledValues>(*this);
    theMovingFaders = std::make_unique<MovingFaders>(*this);
    theHeldTurns = std::make_unique<HeldTurns>(*this);
    theAgreement = std::make_unique<Agreement>(*this);
    rebuild();
}

CorvanIMemAPI::~CorvanIMemAPI() {
    MAPI_closingDown(true);
    synchronizer().cancel();
    agreement().comparer().end();
    {
        const ApiLocker lock(mutex());
        meterRelay.reset();
        forgetLibraryWindows();
    }
    terminate();
}

Result CorvanIMemAPI::QueryInterface(const IID& id, void** out) {
    if (!out) return E_NOINTERFACE;
    const bool known = id == IID_IMemAPI || id == IID_IUnknown;
    *out = known ? static_cast<IMemAPI*>(this) : nullptr;
    if (known) AddRef();
    return known ? S_OK : E_NOINTERFACE;
}

std::int32_t CorvanIMemAPI::Release() {
    const std::int32_t left = references.drop();
    if (left == 0) delete this;
    return left;
}

void CorvanIMemAPI::rebuild() {
    synchronizer().cancel();
    auto fresh = std::make_unique<CorvanCMixerMemory>(*this);
    // Nothing counts as waiting to be shown or sent.
    for (int element = 0; element < kModuleCount; ++element)
        (*fresh)[element].ResetChangeBitmaps(Change::Observers | Change::Console);
    {
        const ApiLocker lock(mutex());
        forgetLibraryWindows();
        libraryLink().forgetPending(); // of the old memory, which still tells what a new file lacks
        memory.swap(fresh);
        undo.clear();
        readMidiChannel();
        agreement().beginUntouched();
    }
    MAPI_fsNotifier(nullptr);
    if (applyModelPreference() != S_OK) watchModel();
    alertAllObservers();
}

bool CorvanIMemAPI::prefers(preference::Id which) const {
    return MAPI_prefs() && MAPI_prefs()->PQ_get(which).toBool();
}

IMemAPIxtnd* CorvanIMemAPI::MAPI_xtnd(Result* err) {
    report(err, S_OK);
    return this;
}
