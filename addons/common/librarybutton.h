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
    // Which of the two dynamics of an input, or which rack, the entries are for.
    using Target = std::function<int()>;

    libHelper(QAbstractButton& button, IClientServices* services, Page page, Target target = {});

    // Null when no window opened.
    QWidget* doLibrary();

private:
    QAbstractButton& button;
    IClientServices* const services;
    const Page page;
    const Target target;
};

} // namespace NSLibraryCommon
