/*
 * Maps the class names used in forms to functions that make the widgets; three Qt classes are
 * there from the start.
 */
#include "widgets/forms/registry.h"

#include <QHash>
#include <QLabel>
#include <QProgressBar>

namespace forms {
namespace {

// A local static is ready whichever source file joins first during static initialization.
QHash<QString, Maker>& makers() {
    static QHash<QString, Maker> all{{"QWidget", makerOf<QWidget>()},
                                     {"QLabel", makerOf<QLabel>()},
                                     {"QProgressBar", makerOf<QProgressBar>()}};
    return all;
}

} // namespace

bool join(const QString& type, Maker maker) {
    makers().insert(type, std::move(maker));
    return true;
}

const Maker* maker(const QString& type) {
    const auto found = makers().constFind(type);
    return found == makers().constEnd() ? nullptr : &*found;
}

} // namespace forms
