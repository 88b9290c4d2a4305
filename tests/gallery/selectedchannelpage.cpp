#include "addons/selectedChannel/form.h"
#include "tests/gallery/pages.h"

#include <QtDebug>

static const bool joined = gallery::join("Selected channel", [] {
    auto* window = new forms::Panel;
    for (const QString& error : selected::buildForm(*window).errors()) qWarning().noquote() << error;
    return window;
});
