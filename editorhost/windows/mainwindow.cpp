#include "editorhost/windows/mainwindow.h"

#include "widgets/artwork/menustyle.h"

#include <QMenuBar>
#include <QWindow>

CForeignWindowWrapper::CForeignWindowWrapper(WId host, const QRect& place) {
    if (QWidget* parent = QWidget::find(host)) {
        setParent(parent, Qt::Widget);
    } else if (QWindow* foreign = QWindow::fromWinId(host)) {
        setWindowFlags(Qt::FramelessWindowHint);
        winId();
        windowHandle()->setParent(foreign);
    }
    setGeometry(place);
    menuBar()->setNativeMenuBar(false);
    menuBar()->setStyleSheet(theme::menuStyle());
}

#include "moc_mainwindow.cpp"
