#include "memapi/nameobserver.h"

#include "memapi/paramtext.h"
#include "memapi/undostep.h"

#include <QLineEdit>

#include <utility>

namespace {
void connectIfThere(QObject* sender, const char* signal, QObject* receiver, const char* member) {
    // An ordinary line edit has no acceptEdit(), abortEdit() and forceAbort().
    if (sender->metaObject()->indexOfSignal(signal + 1) >= 0 &&
        receiver->metaObject()->indexOfSlot(member + 1) >= 0)
        QObject::connect(sender, signal, receiver, member);
}
} // namespace

TNameObserver* TNameObserver::CreateAndConnect(QObject* lineEdit, const QString& namedAddress, bool longName,
                                               int parameters, bool fill) {
    if (!lineEdit) return nullptr;
    const int count = !longName ? 1 : parameters < 1 ? 4 : parameters;
    auto* observer = new TNameObserver(lineEdit, namedAddress, count * kCharactersPerParameter);
    observer->fillSpace(fill);
    const char* store = longName ? SLOT(setLongNameFromParent()) : SLOT(setShortNameFromParent());
    connectIfThere(lineEdit, SIGNAL(returnPressed()), observer, store);
    connectIfThere(lineEdit, SIGNAL(acceptEdit()), observer, store);
    connectIfThere(lineEdit, SIGNAL(abortEdit()), observer, SLOT(reloadValues()));
    connectIfThere(observer, SIGNAL(interrupted()), lineEdit, SLOT(forceAbort()));
    connect(observer, SIGNAL(nameChange(QString)), lineEdit, SLOT(setText(QString)));
    return observer;
}

TNameObserver::TNameObserver(QObject* parent, const QString& namedAddress, int characters)
    : QObject(parent)
    , parameters(characters / kCharactersPerParameter) {
    TMemProxy::setNamedAddress(namedAddress);
}

void TNameObserver::connectMemAPI() {
    if (!isBound() || !connected) return;
    lookAgain();
    for (int n = 0; n < parameters; ++n)
        memAPI->MAPI_registerObserver(this, observerKey(element, parameter + n, channel));
    // While a window is being bound its signals are blocked, so the name is reported afterwards.
    MAPI_postObserverEvent(memAPI, this);
}

void TNameObserver::disconnectMemAPI() {
    if (isBound() && connected)
        for (int n = 0; n < parameters; ++n)
            memAPI->MAPI_unregisterObserver(this, observerKey(element, parameter + n, channel));
    connected = false;
}

void TNameObserver::process(const Q_UINT8*, int operation, Q_UINT32) {
    if (operation != MemOperation::Refresh || !isBound()) return;
    if (lookAgain()) emit interrupted();
    reloadValues();
}

void TNameObserver::reloadValues() {
    read();
    emitChanges(parameters < 2);
}

QString TNameObserver::getName() {
    read();
    return name;
}

void TNameObserver::setNameFromParent(bool shortName) {
    if (const auto* edit = qobject_cast<QLineEdit*>(parent())) setName(shortName, edit->text());
}

void TNameObserver::setName(bool shortName, const QString& text) {
    if ((shortName && parameters > 1) || text == name) return;
    const QString before = std::exchange(name, storable(text).left(parameters * kCharactersPerParameter));
    if (isBound() && (sameName(before, name) || !write())) read();
    emitChanges(shortName);
}

// Blanks at the end are padding. Line edits hide them, so that a name which was only looked at lacks them.
// Nor has it then lost the characters that can't be typed here.
bool TNameObserver::sameName(const QString& a, const QString& b) const {
    const auto padded = [length = parameters * kCharactersPerParameter](const QString& text) {
        return storable(text).leftJustified(length, u' ', true);
    };
    return padded(a) == padded(b);
}

void TNameObserver::emitChanges(bool shortName) {
    const QString now = name; // a receiver may change it
    emit nameChange(shortName, now);
    emit nameChange(now);
}

void TNameObserver::read() {
    if (!isBound()) return;
    const MemLocker lock(*memAPI);
    name.clear();
    for (int n = 0; n < parameters; ++n)
        appendCharacters(name, quint32(memAPI->MAPI_getValue(element, parameter + n, channel, 0, nullptr)));
}

// Observers see the whole new name or the whole old one. False when the memory refused a part.
bool TNameObserver::write() {
    const UserAct act(*this);
    memAPI->MAPI_suspendNotifications(true);
    const unsigned kinds = memAPI->MAPI_allChangeKinds(nullptr);
    bool stored = true;
    for (int n = 0; n < parameters; ++n) {
        const quint32 characters = packCharacters(name, n, fill ? u' ' : u'\0');
        stored &= memAPI->MAPI_setValue(element, parameter + n, channel, int(characters), kinds, 1) == S_OK;
    }
    memAPI->MAPI_suspendNotifications(false);
    return stored;
}

#include "moc_nameobserver.cpp"
