#include "editorhost/document.h"
#include "editorhost/hostobjects/faces.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "memapi/imemapi.h"
#include "platform/appserver.h"
#include "platform/persistentstream.h"

#include <algorithm>

#include <QIODevice>
#include <QtEndian>

namespace {

// A project is a few megabytes. A damaged one must not make us ask for gigabytes.
constexpr quint32 kLargest = 64 << 20;
constexpr quint32 kPiece = 64 << 10;

Result writeAll(IStream& stream, const QByteArray& bytes) {
    quint32 written = 0;
    const Result result = stream.Write(bytes.constData(), quint32(bytes.size()), &written);
    if (result != S_OK) return failed(result) ? result : E_FAIL;
    return written == quint32(bytes.size()) ? S_OK : E_FAIL;
}

Result readAll(IStream& stream, quint32 size, QByteArray* bytes) {
    while (quint32(bytes->size()) < size) {
        QByteArray piece(std::min(size - quint32(bytes->size()), kPiece), Qt::Uninitialized);
        quint32 count = 0;
        const Result result = stream.Read(piece.data(), quint32(piece.size()), &count);
        if (result != S_OK) return result;
        if (count != quint32(piece.size())) return S_FALSE;
        *bytes += piece;
    }
    return S_OK;
}

} // namespace

Result CompIPersistStream::GetClassID(GUID* id) { return give(id, CLSID_EditorHost); }

Result CompIPersistStream::IsDirty() {
    const auto* document = documentOf(editor.memory());
    return document && document->DSL_documentDirty() ? S_OK : E_FAIL;
}

Result CompIPersistStream::Load(IStream* stream) {
    if (!stream) return E_FAIL;
    IMemAPI* memory = editor.memory();
    if (!memory) {
        if (onGuiThread()) return E_FAIL;
        // The host is about to initialise the editor.
        postToGui(CAppServer::dispatcher(),
                  [this, self = ComPtr<IUnknown>::share(this), stream = ComPtr<IStream>::share(stream)] {
                      if (editor.memory()) Load(stream.get());
                  });
        return S_OK;
    }
    if (const Result own = memory->MAPI_loadIStream(stream); own != E_NOTIMPL) return own;

    QByteArray head;
    if (const Result result = readAll(*stream, 4, &head); result != S_OK) return result;
    const quint32 size = qFromBigEndian<quint32>(head.constData());
    if (size > kLargest) return E_FAIL;
    QByteArray content;
    if (const Result result = readAll(*stream, size, &content); result != S_OK) return result;
    PersistentStream data(content);
    return memory->MAPI_loadViaStream(data);
}

Result CompIPersistStream::Save(IStream* stream, bool clearDirty) {
    IMemAPI* memory = editor.memory();
    if (!memory || !stream) return E_FAIL;
    if (const Result own = memory->MAPI_saveIStream(stream); own != E_NOTIMPL) return own;

    // The windows can only be asked on their own thread, and not once the memory is locked for saving.
    const auto capture = [this, self = ComPtr<IUnknown>::share(this)] {
        editor.userInterface().captureWindows();
    };
    if (!callOnGui(capture)) return E_FAIL;

    QByteArray content;
    PersistentStream data(&content, QIODevice::WriteOnly);
    if (const Result result = memory->MAPI_saveViaStream(data); result != S_OK) return result;
    QByteArray head(4, Qt::Uninitialized);
    qToBigEndian(quint32(content.size()), head.data());
    if (const Result result = writeAll(*stream, head); failed(result)) return result;
    if (const Result result = writeAll(*stream, content); failed(result)) return result;
    if (auto* document = documentOf(memory); document && clearDirty) document->DSL_setDocumentDirty(false);
    return S_OK;
}

Result CompIPersistStream::GetSizeMax(quint64* size) { return give(size, 16 << 20); }
