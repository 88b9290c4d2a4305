#pragma once

#include <functional>
#include <QObject>

class IClientServices;
class QAbstractButton;

namespace NSLibraryCommon {

// Pages of the library window
enum LibraryPage {
    Dynamics = 1,
    InputEqualizers,
    OutputEqualizers,
    Effects,
    GraphicEqualizers,
    InputChannels,
    OutputChannels,
};

// Opens the library window with a click on a button, to which it belongs.
class libHelper : public QObject {
public:
    // Asked at each click.
    using Page = std::function<LibraryPage()>;
    // May prepare the window that has opened.
    using Opened = std::function<void(QWidget& library)>;

    libHelper(QAbstractButton& button, IClientServices* services, Page page, Opened opened = {});

    // Null when no window opened.
    QWidget* doLibrary();

private:
    QAbstractButton& button;
    IClientServices* const services;
    const Page page;
    const Opened opened;
};

// Sets a property of a widget deep in a window; each part of the path is found anywhere below the one before.
// False when there is no such widget.
bool setPropertyInside(QObject& window, const QString& path, const char* property, const QVariant& value);

} // namespace NSLibraryCommon
