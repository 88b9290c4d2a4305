#include "addons/common/searchablepopup.h"

#include "memapi/undostep.h"
#include "widgets/controls/popup.h"

#include <QScopedValueRollback>

CSearchablePopup::CSearchablePopup(CPopup& popup, std::vector<PatchRun> runs, int offset, Selection selection)
    : QObject(&popup)
    , popup(popup)
    , runs(std::move(runs))
    , offset(offset)
    , selection(selection) {
    if (selection == Raw)
        connect(&popup, &CPopup::rawSelectionChanged, this, &CSearchablePopup::assignItem);
    else
        connect(&popup, qOverload<int>(&CPopup::selectionChanged), this, &CSearchablePopup::assignItem);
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

void CSearchablePopup::reload() {
    if (index) index->refresh();
    show();
}

void CSearchablePopup::show() {
    if (!index) return;
    const QScopedValueRollback quiet(showing, true);
    const std::vector<int> fed = index->fedBy(source + offset, runs);
    shown = fed.empty() ? 0 : fed.front() + 1;
    selection == Raw ? popup.setRawSelection(shown) : popup.setSelection(shown);
}

void CSearchablePopup::assignItem(int item) {
    // New labels make the popup report what it shows once more; other destinations of the source stay.
    if (showing || !api || item == shown) return;
    const auto wanted = patches::destination(runs, item - 1);
    if (item != 0 && !wanted) return show();

    std::vector<ParameterChange> changes;
    {
        const MemLocker lock(*api);
        index->refresh();
        for (const int number : index->fedBy(source + offset, runs))
            if (number != item - 1) changes.push_back({*patches::destination(runs, number), 0});
        if (wanted) changes.push_back({*wanted, source + offset});
        changeTogether(*api, changes);
        index->refresh();
    }
    show();
}

#include "moc_searchablepopup.cpp"
