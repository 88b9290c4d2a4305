#pragma once

#include "utilities/docusaveload.h"

class CorvanIMemAPI;

// What the console keeps for one of its users, as a document of its own: saving or loading it leaves the
// session's name and state alone. GUI thread.
class CUserKeyFile final : public NS_Utilities::TDocuSaveLoad {
public:
    explicit CUserKeyFile(CorvanIMemAPI& api);

    void DSL_newDocument() override {}
    Result DSL_saveToStream(QDataStream& stream, int format) override;
    Result DSL_loadFromStream(QDataStream& stream, int format) override;
    Result DSL_loadTest(QDataStream& stream, int format) override;
    void DSL_clearDocument(int) override { DSL_setDocumentDirty(false); }

    // The administrator's password that belongs to this file.
    QString password;

private:
    CorvanIMemAPI& api;
};
