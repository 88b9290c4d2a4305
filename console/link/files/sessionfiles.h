#pragma once

#include "platform/result.h"

#include <QDataStream>

class ConsoleData;
class CorvanIMemAPI;

// Writes and reads the session. The editor's own file has a heading, all that a console file has, what is
// selected, and then preferences and open windows in the form of their owners. In a host's project the ports
// come along with the preferences.
//
// Reading is for the GUI thread, and changes nothing unless the whole content is good.
class SessionFiles {
public:
    enum Form { EditorFile = 0, ConsoleFile = 1, HostProject = 2 };

    explicit SessionFiles(CorvanIMemAPI& api)
        : api(api) {}

    Result save(QDataStream& stream, int form);
    Result test(QDataStream& stream, int form);
    Result load(QDataStream& stream, int form);

private:
    QByteArray consoleFile();
    Result saveSession(QDataStream& stream, int preferences);
    Result read(QDataStream& stream, int form, ConsoleData& data);
    Result apply(const ConsoleData& data);
    Result loadPreferences(QDataStream& stream, int which);

    CorvanIMemAPI& api;
};
