#pragma once

#include "console/link/files/consoledata.h"

#include <QDataStream>
#include <QStringList>

class CorvanIMemAPI;

// Writes and reads the session. The editor's own file has a heading, all that a console file has, what is
// selected, and then preferences and open windows in the form of their owners. In a host's project the ports
// come along with the preferences.
//
// Reading is for the GUI thread. What is no session, or of a later version, changes nothing; of a damaged one
// all is loaded that is whole, and the result is S_FALSE. Test it first to know.
class SessionFiles {
public:
    enum Form { EditorFile = 0, ConsoleFile = 1, HostProject = 2 };

    explicit SessionFiles(CorvanIMemAPI& api)
        : api(api) {}

    Result save(QDataStream& stream, int form);
    // The records of a damaged session that would be missing are named in `refused`.
    Result test(QDataStream& stream, int form, QStringList& refused);
    Result load(QDataStream& stream, int form);
    // What the libraries of an editor's file hold. None when it can't be read.
    static ConsoleData::Entries entriesIn(const QString& name);
    QByteArray consoleFile(); // of what is here

private:
    Result saveSession(QDataStream& stream, int preferences);
    Result read(QDataStream& stream, int form, ConsoleData& data);
    void apply(const ConsoleData& data);
    void loadSurroundings(QDataStream& stream, int preferences);
    Result loadPreferences(QDataStream& stream, int which);

    CorvanIMemAPI& api;
};
