#pragma once

#include "platform/host.h"

#include <QPointer>

class CForeignWindowWrapper;
class CompIMPInitialise;

// Shows the editor inside a window of the host. Calls from other threads are carried over to the GUI thread.
class CompIPropertyPage final : public CountedObject<IPropertyPage, IID_IPropertyPage> {
public:
    CompIPropertyPage();
    CompIPropertyPage(const CompIPropertyPage&) = delete;
    CompIPropertyPage& operator=(const CompIPropertyPage&) = delete;

    std::int32_t Release() override;
    Result SetPageSite(IUnknown*) override { return S_OK; }
    Result Activate(WId parent, const QRect* place, bool modal) override;
    Result Deactivate() override;
    Result GetPageInfo(PageInfo* info) override;
    Result SetObjects(quint32 count, IUnknown** objects) override;
    Result Show(quint32 command) override;
    Result Move(const QRect* place) override;
    Result IsPageDirty() override { return S_OK; }
    Result Apply() override { return S_OK; }
    Result Help(const QString&) override { return S_OK; }
    Result TranslateAccelerator(void*) override { return E_NOTIMPL; }

private:
    ~CompIPropertyPage();
    template <class Call> Result callLater(const Call& call); // on the GUI thread
    void removeUserInterface();

    ComPtr<CompIMPInitialise> editor; // from SetObjects to Deactivate
    QPointer<CForeignWindowWrapper> main;
};
