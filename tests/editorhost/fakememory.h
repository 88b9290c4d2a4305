/*
 * Gives the editor a memory without a console and records what reaches it: messages, undo steps,
 * window keys and port changes. Its document answers session commands with results that a test
 * sets beforehand. The memory is counted and deletes itself with the last reference, so it must be
 * made with new; tests reach the newest one through latest.
 */
#pragma once

#include "platform/host.h"
#include "tests/memapi/fakememapi.h"
#include "utilities/docusaveload.h"

#include <QDataStream>
#include <QObject>

#include <mutex>
#include <vector>

class FakeDocument : public QObject, public NS_Utilities::TDocuSaveLoad {
public:
    QString DSL_caption() override { return {}; }
    void DSL_newDocument() override { ++created; }
    Result DSL_saveToStream(QDataStream&, int) override { return S_OK; }
    Result DSL_loadFromStream(QDataStream&, int) override { return S_OK; }
    void DSL_clearDocument(int) override {}
    void DSL_setDocumentName(const QString&) override {}
    const char* DSL_applicationName() override { return ""; }
    Result DSL_save(QWidget*, int) override { return saveResult; }
    Result DSL_okToLoad(QWidget* parent, int arg, QFile& file) override {
        // S_OK runs the real check of the file. Any other result passes here, so that DSL_loadTest
        // can give it as its answer.
        return loadResult == S_OK ? TDocuSaveLoad::DSL_okToLoad(parent, arg, file) : S_OK;
    }
    Result DSL_loadTest(QDataStream&, int) override { return loadResult; }

    int created = 0;
    Result saveResult = S_OK;
    Result loadResult = S_OK; // otherwise the file is there, and this the answer about it
};

// The memory that the editor under test is given: it keeps what it hears, and its project is some bytes and
// the list of windows.
class FakeMemory final : public FakeMemApi {
public:
    inline static FakeMemory* latest = nullptr;

    FakeMemory() {
        // The base class may have made a companion already, which would leak if the pointer were
        // just replaced. Both pointers then name one object, so document needs no delete of its
        // own.
        delete companion;
        companion = document = new FakeDocument;
        latest = this;
    }
    ~FakeMemory() override {
        // An older memory may go after a newer one was made and must not clear the newer one's
        // entry.
        if (latest == this) latest = nullptr;
    }

    std::int32_t AddRef() override { return references.add(); }
    std::int32_t Release() override {
        // A local copy, since no member may be touched after the delete.
        const std::int32_t left = references.drop();
        if (left == 0) delete this;
        return left;
    }
    Result MAPI_processMIDI(const void* data, int length, bool, bool) override {
        const std::lock_guard lock(guard);
        // Copies the bytes, as the caller's buffer may not last.
        heard.emplace_back(static_cast<const char*>(data), length);
        return S_OK;
    }
    Result MAPI_MPNotify(const tagMPMSG& message) override {
        // Adds 1 for a change of ports and 0 for other messages.
        portChanges += message.id == kPortsChanged;
        return S_OK;
    }
    Result MAPI_registerWindowControl(const char* key, const QUuid&, int, unsigned short) override {
        windowKeys << key;
        return S_OK;
    }
    Result MAPI_performUndoRedo(bool undo) override {
        steps << undo;
        return S_OK;
    }
    Result MAPI_saveViaStream(QDataStream& stream) override {
        const ApiLocker lock(mutex());
        // Written raw, without a length. Loading skips as many bytes as content has then, so its
        // size and withWindows must be the same both times, or the windows are read from the wrong
        // place.
        stream.writeRawData(content.constData(), int(content.size()));
        return withWindows ? MAPI_cs()->CS_saveEditorWindows(stream) : S_OK;
    }
    Result MAPI_loadViaStream(QDataStream& stream) override {
        const ApiLocker lock(mutex());
        ++loads;
        stream.skipRawData(int(content.size()));
        return withWindows ? MAPI_cs()->CS_loadEditorWindows(stream) : S_OK;
    }
    std::vector<QByteArray> messages() {
        // Returns a copy made under the lock, which a test can read while more messages arrive.
        const std::lock_guard lock(guard);
        return heard;
    }

    FakeDocument* document;
    QByteArray content{1000, 'x'};
    bool withWindows = false;
    int loads = 0, portChanges = 0;
    QStringList windowKeys;
    QList<bool> steps;

private:
    RefCount references;
    std::mutex guard;
    std::vector<QByteArray> heard;
};
