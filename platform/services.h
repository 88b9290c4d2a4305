#pragma once

#include "platform/unknown.h"

#include <QMap>
#include <QString>
#include <QVariant>

class IGenericEditorPluginInterface;
class QDataStream;
class QMenu;
class QPoint;
class QRect;
class QSettings;
class QWidget;

// The editor's numbered preferences.
class IPrefsQuery {
public:
    virtual QVariant PQ_get(int id) = 0;
    virtual QUuid PQ_getUuid(bool output) = 0;
    virtual Result PQ_set(int id, const QVariant& value) = 0;
    virtual Result PQ_queryHost(void** out) = 0;
    virtual Result PQ_save(QDataStream& stream, int mode) = 0;
    virtual Result PQ_load(QDataStream& stream, int mode) = 0;
    virtual Result PQ_readSettings(QSettings& settings) = 0;
    virtual Result PQ_writeSettings(QSettings& settings) = 0;
    virtual Result PQ_selectSet(bool second) = 0;
    virtual ~IPrefsQuery() = default;
};

// The port through which the memory reaches the console.
class TMIDIProxyInOut {
public:
    // Bytes that arrived; returns the length when the memory took them, else 0. A message starts behind its
    // F0.
    virtual int read(int length, const void* data, bool a, bool b) = 0;
    virtual ~TMIDIProxyInOut() = default;
    // Sends one whole message, F0 to F7.
    virtual bool send(int length, const unsigned char* data) = 0;
    // Row 0 is the input, row 1 the output.
    virtual QUuid portIdentity(int row) = 0;
    virtual Result setPorts(const QUuid ids[2], int index) = 0;
    virtual void setPortFlag(unsigned char flag) = 0;
    virtual unsigned char portFlag() = 0;
};

// Port identity -> "HANDLE;NAME".
using TSystemMIDIMap = QMap<QUuid, QString>;

// The ports that the host offers, by name; a second face of the port object.
class IMIDIPortAccessor {
public:
    virtual QUuid portByName(const QString& text, bool output) = 0;
    virtual QString portName(const QUuid& identity) = 0;
    virtual int portCount(bool output) = 0;
    virtual TSystemMIDIMap portMap(bool output) = 0;

protected:
    ~IMIDIPortAccessor() = default;
};

// What the editor server does for plug-ins and for the memory. GUI thread unless noted.
class IClientServices {
public:
    virtual Result CS_workspace(QWidget** workspace) = 0;
    virtual Result CS_addOnFolder(IGenericEditorPluginInterface* addOn, QString* path) = 0;
    virtual Result CS_findAddOn(const GUID& classId, IGenericEditorPluginInterface** addOn) = 0;
    virtual Result CS_findEditor(const GUID& classId, int windowId, QWidget** window) = 0;
    virtual Result CS_adoptWindow(QWidget* window, QWidget* parent, const QPoint& position, bool show) = 0;
    // The window pointer may be null. S_OK only when a window results.
    virtual Result CS_openEditor(const GUID& classId, int entryId, QWidget** window, const QRect* geometry,
                                 bool show) = 0;
    virtual Result CS_closeEditors(QWidget* window) = 0;
    virtual Result CS_restoreEditorWindows(bool now) = 0;
    virtual Result CS_findHostMenu(const QString& title, QMenu** menu) = 0;
    virtual Result CS_findMenuById(int id, QMenu** menu) = 0;
    virtual Result CS_activeEditor(QWidget** window) = 0;
    virtual Result CS_refreshMidiPorts() = 0;
    virtual Result CS_closeMainWindow() = 0;
    virtual Result CS_showHelp(const QString& document) = 0;
    virtual Result CS_saveEditorWindows(QDataStream& stream) = 0;
    virtual Result CS_loadEditorWindows(QDataStream& stream) = 0;
    virtual void* CS_hostHandle() = 0;
    virtual Result CS_broadcastToAddOns(int message) = 0;

protected:
    ~IClientServices() = default;
};
