#include "widgets/controls/lists/list.h"

#include "memapi/imemapi.h"
#include "memapi/livemark.h"
#include "platform/services.h"
#include "utilities/transferprogress.h"
#include "utilities/userdialogs.h"

#include <algorithm>

// What the window's buttons do with the selected rows. The console may take its time over each of them, and
// every question lets other things happen: rows and the list itself are looked up again afterwards.

namespace {

QString numberOf(const CListWidgeItem& row) { return QString::asprintf("#%03d", row.getLibIndex()); }

// Behind a question
QString notice(const QString& meant) {
    return meant.isEmpty() ? QString() : "\n\n" + CListWidge::tr("%1 was selected before.").arg(meant);
}

} // namespace

bool CListWidge::getPreference(preference::Id id, const CListWidgeItem& row) const {
    IMemAPI* const memory = row.getMemAPI();
    IPrefsQuery* const preferences = memory ? memory->MAPI_prefs() : nullptr;
    return preferences && preferences->PQ_get(id).toBool();
}

bool CListWidge::confirm(EntryAct act, const QString& question, bool wanted, const RowRefs& rows,
                         const IMemAPI* mix) {
    const auto places = [&rows] {
        std::vector<LibraryPlace> places;
        for (const auto& each : rows)
            if (const auto row = each.lock(); row && row->getLibIndex() >= 0) {
                QByteArray record;
                if (row->isValid()) row->getBuffer(record);
                places.push_back({row->getLibIndex(), record, row->columnText(row->TitleColumn, false),
                                  row->isUnsure(), row->isMissing(), row->titleThere(), row->isNewThere(),
                                  row->isOnlyThere()});
            }
        return places;
    };
    const auto row = rows.empty() ? nullptr : rows.front().lock();
    const bool withFaders = row && row->holdsFaders();
    return confirmEntryAct(this, act, question, wanted, places, [=] {
        MixThere there = mix ? mixThere(*mix) : MixThere();
        there.fading = there.fading && withFaders;
        return there;
    });
}

// One question for all of them: "Store to Scene Memory #012 from CH 7?"
bool CListWidge::confirmStore(const RowRefs& rows, bool ofMix) {
    const auto first = rows.front().lock();
    const QString source = ofMix ? m_target : QString(), meant = ofMix ? m_meant : QString();
    const EntryAct act = ofMix && source.isEmpty() ? EntryAct::StoreMix : EntryAct::Store;
    const QString from = source.isEmpty() ? QString() : tr(" from %1").arg(source);
    const QString question = rows.size() > 1
                                 ? tr("Store to multiple locations%1").arg(from)
                                 : tr("Store to %1 %2%3?").arg(first->kindName(), numberOf(*first), from);
    return confirm(act, question + notice(meant),
                   !meant.isEmpty() || getPreference(preference::ConfirmStore, *first), rows,
                   ofMix ? first->getMemAPI() : nullptr);
}

void CListWidge::showChanged(CListWidgeItem& row) {
    repaintItem(&row);
    Q_EMIT selectionChanged();
}

// Several rows report their progress, and can be stopped in between. What hinders them all is told once.
void CListWidge::forEach(const RowRefs& rows, const QString& progress, const RowCommand& command) {
    const QPointer<CListWidge> alive(this);
    const bool reports = rows.size() > 1;
    QPointer<TransferProgress> dialog;
    if (reports) dialog = new TransferProgress(QString(), tr("Stop"), int(rows.size()) + 1, this);
    QStringList told;
    for (int i = 0; i < int(rows.size()) && alive; ++i) {
        const auto row = rows[i].lock();
        if (!row) continue;
        if (reports) {
            dialog->setLabelText(progress.arg(row->getLibIndex()));
            dialog->setValue(i);
            if (!dialog || dialog->wasCanceled()) break;
        }
        const QString error = command(*row);
        if (!error.isEmpty() && !told.contains(error)) told << error;
    }
    delete dialog; // or it came up over a message, and Return would be its Stop
    for (const QString& error : told)
        if (alive) UserDialogs::current().fail(this, tr("Error"), error);
    if (alive) setFocus();
}

void CListWidge::Store() {
    const RowRefs rows = selectedRefs();
    if (rows.empty() || !confirmStore(rows, true)) return;
    m_meant.clear();
    goClearAllUndo(true); // not before: whoever answers No keeps what can be undone
    bool stored = false;
    const QPointer<CListWidge> alive(this);
    forEach(rows, tr("Storing library slot #%1"), [&](CListWidgeItem& row) {
        const QString error = row.store();
        if (!error.isEmpty()) return error;
        showChanged(row);
        stored = true;
        return QString();
    });
    const auto only = rows.size() == 1 && stored && alive ? rows.front().lock() : nullptr;
    // Without a title it looks like an empty one.
    if (!only || !only->columnText(only->TitleColumn, false).trimmed().isEmpty()) return;
    editTitle(position(only.get()));
    m_titlesStore = true;
}

void CListWidge::Recall() {
    const RowRefs rows = selectedRefs();
    const auto row = rows.empty() ? nullptr : rows.front().lock();
    if (!row) return;
    const QString to = m_target.isEmpty() ? QString() : tr(" to %1").arg(m_target);
    if (!confirm(EntryAct::Recall,
                 tr("Recall from %1 %2%3?").arg(row->kindName(), numberOf(*row), to) + notice(m_meant),
                 meansAnother() || getPreference(preference::ConfirmRecall, *row), {row},
                 m_target.isEmpty() ? nullptr : row->getMemAPI())) // a scene replaces it all
        return;
    m_meant.clear();
    // Something else may be mounted there by now.
    if (m_mayRecall && !m_mayRecall({row.get()}))
        return UserDialogs::current().fail(this, "TALVO V2", tr("Changed meanwhile: %1.").arg(m_target));
    goClearAllUndo(true);
    const QPointer<CListWidge> alive(this);
    const QString error = row->recall();
    if (!alive) return;
    if (!error.isEmpty()) return UserDialogs::current().fail(this, "TALVO V2", error);
    showChanged(*row);
}

void CListWidge::Clear() {
    RowRefs rows = selectedRefs();
    std::erase_if(rows, [](const RowRef& each) {
        const auto row = each.lock();
        return !row->isValid() || row->isReadOnly() || row->isProtected();
    });
    if (rows.empty() ||
        !confirm(EntryAct::Clear, tr("Are you sure you want to clear selection?"), true, rows))
        return;
    goClearAllUndo(true);
    forEach(rows, tr("Clearing library slot #%1"), [this](CListWidgeItem& row) {
        if (!row.isValid() || row.isProtected()) return QString();
        const QString error = row.clear();
        showChanged(row);
        return error;
    });
}

void CListWidge::ClearAll() {
    for (CListWidgeItem* row : items())
        if (row->isValid() && !row->isProtected()) row->clear();
    triggerUpdate();
}

void CListWidge::Undo(bool withOther) {
    RowRefs replaced;
    for (const CListWidge* list : {this, m_other.data()})
        for (int i = 0; list && list->itemAt(i); ++i)
            std::ranges::copy(list->refs(i, list->itemAt(i)->undoneEntries()), std::back_inserter(replaced));
    if (withOther && !confirm(EntryAct::Change, tr("Take the last step back?"), false, replaced)) return;
    if (withOther && m_other) m_other->Undo(false);
    Rows undone = items(); // the first may give the others new numbers
    std::erase_if(undone, [](const CListWidgeItem* row) { return !row->hasUndo(); });
    for (CListWidgeItem* row : undone) row->undo();
    triggerUpdate();
    if (withOther) Q_EMIT selectionChanged();
}

// Takes the protection away wherever there is one, or else protects all that can be written.
void CListWidge::Protect() {
    const RowRefs rows = selectedRefs();
    const bool wasProtected = std::ranges::any_of(
        selectedItems(), [](const auto* row) { return row->isValid() && row->isProtected(); });
    goClearAllUndo(true);
    forEach(rows, tr("Protecting library slot #%1"), [&](CListWidgeItem& row) {
        if (!row.isValid() || row.isReadOnly() || row.isProtected() != wasProtected) return QString();
        const QString error = row.toggleProtect();
        showChanged(row);
        return error;
    });
}
