#pragma once

#include "widgets/forms/formbuilder.h"

#include <QSet>
#include <QStringList>

// Checks for every console panel. Each returns a line for every fault.
namespace formchecks {

QStringList badAddresses(const std::vector<forms::Row>& rows);

// Controls that take their picture's size must have been given that size.
QStringList misfittingPictures(const std::vector<forms::Row>& rows);

QStringList outsideTheirParents(const std::vector<forms::Row>& rows, QSize window,
                                const QSet<QString>& allowed);

// Looks that stand for different states must differ in lightness, not in colour alone.
QStringList looksTooMuchAlike(const QStringList& pictures);

} // namespace formchecks
