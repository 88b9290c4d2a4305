/*
 * Checks the selected channel's form in two tests, both starting from the rows that
 * selected::rows() returns. The first runs the shared form checks over these rows, the second
 * builds a panel from the form and looks at the errors that the build reports. Both end in
 * expectNone, which prints each fault on a line of its own.
 */
#include "addons/selectedChannel/form.h"
#include "tests/forms/formchecks.h"
#include "widgets/forms/panel.h"
#include "widgets/forms/registry.h"

#include <gtest/gtest.h>

namespace {

void expectNone(const QStringList& faults) { EXPECT_TRUE(faults.isEmpty()) << qPrintable(faults.join('\n')); }

TEST(SelectedChannelForm, isSound) {
    selected::pictures();
    const auto rows = selected::rows();
    // The exact count shows up rows that get added or lost, so a deliberate change of the form
    // needs a new number here.
    EXPECT_EQ(forms::expanded(rows).size(), 389);
    expectNone(formchecks::badAddresses(rows));
    expectNone(formchecks::misfittingPictures(rows));
    expectNone(formchecks::outsideTheirParents(rows, selected::form.size, {"compGroup"}));
    expectNone(formchecks::looksTooMuchAlike(art::names().filter("talvo_slch_")));
}

TEST(SelectedChannelForm, canBeBuilt) {
    // Widgets of classes that don't exist yet are left out, with all that belongs to them.
    QSet<QString> missing;
    // A row whose parent is already in the set joins it, so whole subtrees drop out. One pass does
    // this only while parents stand before their children.
    for (const forms::Row& row : forms::expanded(selected::rows()))
        if (!forms::maker(row.type) || missing.contains(row.parent)) missing.insert(row.object);
    forms::Panel window;
    QStringList errors = forms::stencilOf(selected::form).build(window).errors();
    // An error is dropped if the text before its first colon names a missing object, or if it
    // speaks of one as " object's ".
    errors.removeIf([&](const QString& error) {
        return missing.contains(error.section(':', 0, 0)) ||
               std::any_of(missing.begin(), missing.end(),
                           [&](const QString& object) { return error.contains(" " + object + "'s "); });
    });
    expectNone(errors);
}

} // namespace
