#pragma once

#include <QMainWindow>

// The editor's main window: its menu bar and workspace, inside a window of the host.
class CForeignWindowWrapper : public QMainWindow {
    Q_OBJECT

public:
    CForeignWindowWrapper(WId host, const QRect& place);
};
