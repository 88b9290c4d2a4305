#pragma once

#include "addons/common/addon.h"

// What the host asks of an editor window. Windows of console panels are EditorWindows; others derive from
// this beside their QWidget.
class EditorFace : public IEditorExtensions {
public:
    explicit EditorFace(AddOn& owner)
        : owner(owner) {}

    Result getPrivateData(QVariant*) override { return S_OK; }
    Result setPrivateData(const QVariant&) override { return S_OK; }
    Result attachMemAPI(IMemAPI* api) override {
        if (!api || api == memAPI) return S_OK;
        memAPI = api;
        memoryAttached(*api);
        return S_OK;
    }
    Result getAddOn(IGenericEditorPluginInterface** addOn) override { return give(addOn, &owner); }

    // At each opening, also that of a window that is open already; entries count from 1 unless the table
    // gives an initId. On the first opening the memory is attached by then.
    virtual void entryChosen(int) {}

protected:
    ~EditorFace() = default;

    // Once, right after the window was made and before it is shown: binds the controls. The memory's lock is
    // held unless the entry has the flag NoMemoryLock.
    virtual void memoryAttached(IMemAPI& api) = 0;

    IMemAPI* memory() const { return memAPI; }
    AddOn& addOn() const { return owner; }

private:
    AddOn& owner;
    IMemAPI* memAPI = nullptr;
};
