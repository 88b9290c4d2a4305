/*
 * Shows in a popup where one source is patched to, and repatches it when the user picks another
 * place. setMemAPI() has to come first: it supplies the PatchIndex that finds the destinations
 * holding source + offset. A change of the index, showValue(), reload() and an accepted choice
 * then lead to show(), which sets the popup from the index.
 */
#include "addons/common/searchablepopup.h"

#include "memapi/undostep.h"
#include "widgets/controls/popup.h"

#include <QScopedValueRollback>

CSearchablePopup::CSearchablePopup(CPopup& popup, std::span<const PatchRun> runs, int firstChoice, int offset)
    : QObject(&popup)
    , popup(popup)
    , runs(runs)
    , firstChoice(firstChoice)
    , offset(offset) {
    connect(&popup, &CPopup::rawSelectionChanged, this, &CSearchablePopup::assignItem);
}

void CSearchablePopup::setMemAPI(IMemAPI& memory) {
    api = &memory;
    index = PatchIndex::of(memory);
    connect(index.get(), &PatchIndex::changed, this, &CSearchablePopup::show, Qt::UniqueConnection);
}

void CSearchablePopup::showValue(int newSource) {
    source = newSource;
    show();
}

std::vector<int> CSearchablePopup::choices() const {
    std::vector<int> choices;
    if (index) choices = index->fedBy(source + offset, runs);
    for (int& each : choices) each += firstChoice;
    return choices;
}

void CSearchablePopup::reload() {
    if (index) index->refresh();
    show();
}

void CSearchablePopup::show() {
    if (!index) return;
    // If setRawSelection() reports the change to assignItem(), that returns while showing is true;
    // otherwise displaying a patch could write one.
    const QScopedValueRollback quiet(showing, true);
    const std::vector<int> patched = choices();
    shown = patched.empty() ? 0 : patched.front();
    popup.setRawSelection(shown);
}

void CSearchablePopup::assignItem(int choice) {
    // New labels make the popup report what it shows once more; other destinations of the source stay.
    if (showing || !api || choice == shown) return;
    const auto wanted = patches::destination(runs, choice - firstChoice);
    if (choice != 0 && !wanted) return show();

    std::vector<ParameterChange> changes;
    {
        const MemLocker lock(*api);
        index->refresh();
        // The source's other destinations are set to 0, and then the wanted one is written. With
        // choice 0 nothing is wanted, so the source ends up nowhere.
        for (const int other : choices())
            if (other != choice) changes.push_back({*patches::destination(runs, other - firstChoice), 0});
        if (wanted) changes.push_back({*wanted, source + offset});
        changeTogether(*api, changes);
        index->refresh();
    }
    show();
}

#include "moc_searchablepopup.cpp"
