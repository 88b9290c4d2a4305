#pragma once

#include "platform/unknown.h"

#include <QRect>
#include <QSize>
#include <QString>
#include <qwindowdefs.h>

#include <vector>

// The general interfaces between a host application and the components that it loads.

inline constexpr IID IID_IClassFactory = uuid(0x00000001, 0, 0, 0xC000, 0x000000000046);
inline constexpr IID IID_IPersistStream = uuid(0x00000109, 0, 0, 0xC000, 0x000000000046);
inline constexpr IID IID_IConnectionPointContainer = uuid(0xB196B284, 0xBAB4, 0x101A, 0xB69C, 0x00AA00341D07);
inline constexpr IID IID_IConnectionPoint = uuid(0xB196B286, 0xBAB4, 0x101A, 0xB69C, 0x00AA00341D07);
inline constexpr IID IID_ISpecifyPropertyPages = uuid(0xB196B28B, 0xBAB4, 0x101A, 0xB69C, 0x00AA00341D07);
inline constexpr IID IID_IPropertyPage = uuid(0xB196B28D, 0xBAB4, 0x101A, 0xB69C, 0x00AA00341D07);

class IClassFactory : public IUnknown {
public:
    virtual Result CreateInstance(IUnknown* outer, const IID& id, void** out) = 0;
    virtual Result LockServer(bool lock) = 0;
};

class IStream : public IUnknown {
public:
    // S_FALSE, with the count that was there, when the stream ends early.
    virtual Result Read(void* data, quint32 size, quint32* count) = 0;
    virtual Result Write(const void* data, quint32 size, quint32* count) = 0;
};

class IPersistStream : public IUnknown {
public:
    virtual Result GetClassID(GUID* id) = 0;
    // S_OK when there is something to save, else a failure.
    virtual Result IsDirty() = 0;
    virtual Result Load(IStream* stream) = 0;
    virtual Result Save(IStream* stream, bool clearDirty) = 0;
    virtual Result GetSizeMax(quint64* size) = 0;
};

class IConnectionPoint : public IUnknown {
public:
    // The cookie, never 0, is the key for Unadvise.
    virtual Result Advise(IUnknown* sink, quint32* cookie) = 0;
    virtual Result Unadvise(quint32 cookie) = 0;
};

class IConnectionPointContainer : public IUnknown {
public:
    virtual Result FindConnectionPoint(const IID& id, IConnectionPoint** point) = 0;
};

class ISpecifyPropertyPages : public IUnknown {
public:
    virtual Result GetPages(std::vector<GUID>* pages) = 0;
};

struct PageInfo {
    QString title;
    QSize size;
    QString document;
    QString helpFile;
    quint32 helpContext = 0;
};

// The commands of IPropertyPage::Show.
enum ShowCommand : quint32 { SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOW = 5 };

// What a component shows inside a window of its host.
class IPropertyPage : public IUnknown {
public:
    virtual Result SetPageSite(IUnknown* site) = 0;
    virtual Result Activate(WId parent, const QRect* place, bool modal) = 0;
    virtual Result Deactivate() = 0;
    virtual Result GetPageInfo(PageInfo* info) = 0;
    virtual Result SetObjects(quint32 count, IUnknown** objects) = 0;
    virtual Result Show(quint32 command) = 0;
    virtual Result Move(const QRect* place) = 0;
    virtual Result IsPageDirty() = 0;
    virtual Result Apply() = 0;
    virtual Result Help(const QString& folder) = 0;
    virtual Result TranslateAccelerator(void* message) = 0;
};
