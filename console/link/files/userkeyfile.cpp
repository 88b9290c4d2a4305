#include "console/link/files/userkeyfile.h"

#include "console/link/corvanimemapi.h"
#include "console/link/files/consoledata.h"

#include <QDataStream>
#include <QIODevice>

CUserKeyFile::CUserKeyFile(CorvanIMemAPI& api)
    : api(api) {
    DSL_registerExtension(".TVU", "UserKey File");
}

Result CUserKeyFile::DSL_saveToStream(QDataStream& stream, int) {
    QByteArray bytes;
    {
        const ApiLocker lock(api.mutex());
        QString comment;
        api.MAPI_parameterText(&comment, kUK_Comment_Create, kComment1, kComment8, 0, nullptr);
        bytes = ConsoleData::save(api.image(), ConsoleData::UserKeyFile, comment.toLatin1(),
                                  packPassword(password.toLatin1().toStdString()));
    }
    return stream.writeRawData(bytes.constData(), int(bytes.size())) == bytes.size() ? S_OK : E_FAIL;
}

Result CUserKeyFile::DSL_loadTest(QDataStream& stream, int) {
    const ApiLocker lock(api.mutex());
    ConsoleData data;
    return ConsoleData::read(stream.device()->readAll(), ConsoleData::UserKeyFile, api.image(), data);
}

Result CUserKeyFile::DSL_loadFromStream(QDataStream& stream, int) {
    const ApiLocker lock(api.mutex());
    ConsoleData data;
    const Result whole =
        ConsoleData::read(stream.device()->readAll(), ConsoleData::UserKeyFile, api.image(), data);
    if (whole != S_OK) return whole;
    const Result result = data.apply(api.image());
    password = QString::fromStdString(unpackPassword(data.administrator));
    api.distributeSoon();
    return result;
}
