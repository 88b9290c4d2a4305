/*
 * Writes and reads passwords by element and source. The administrator's password can lie in the
 * console memory, the preferences or the user key file; other elements use the memory whatever
 * source is given. Both methods take the API lock before they touch a store, and the comparison at
 * the end is built from two reads.
 */
#include "console/link/corvanimemapi.h"

#include "console/link/files/userkeyfile.h"
#include "console/SourceFiles/rules/password.h"
#include "platform/services.h"

Result CorvanIMemAPI::MAPI_setPassword(short element, const QString& text, int source) {
    const std::string characters = text.toLatin1().left(kPasswordLength).toStdString();
    const ApiLocker lock(mutex());
    if (element == kUK_Password_Admin && source == FromPreferences) {
        if (!MAPI_prefs()) return E_FAIL;
        // The preferences keep the packed password as two integers, so both must be written
        // together; the reader casts them back to unsigned before unpacking.
        const PackedPassword packed = packPassword(characters);
        MAPI_prefs()->PQ_set(preference::Password1, int(packed.first));
        MAPI_prefs()->PQ_set(preference::Password2, int(packed.second));
        return S_OK;
    }
    if (element == kUK_Password_Admin && source == FromUserKeyFile) {
        userKeyFile().password = text.left(kPasswordLength);
        return S_OK;
    }
    // Only the administrator's password has several sources, so an unknown source fails for it
    // here, while other elements go on to the memory.
    if (element == kUK_Password_Admin && source != FromMemory) return E_FAIL;
    if (setPackedPassword(*memory, element, characters, Change::FromConsole) != Mem::Done) return E_FAIL;
    distributeSoon();
    return S_OK;
}

Result CorvanIMemAPI::MAPI_password(QString* text, short element, int source, Result* err) {
    const ApiLocker lock(mutex());
    std::string characters;
    bool known = false;
    if (element == kUK_Password_Admin && source == FromPreferences) {
        known = MAPI_prefs() != nullptr;
        if (known)
            characters = unpackPassword({std::uint32_t(MAPI_prefs()->PQ_get(preference::Password1).toInt()),
                                         std::uint32_t(MAPI_prefs()->PQ_get(preference::Password2).toInt())});
    } else if (element == kUK_Password_Admin && source == FromUserKeyFile) {
        known = true;
        characters = userKeyFile().password.toLatin1().toStdString();
    } else if (element != kUK_Password_Admin || source == FromMemory) {
        known = getPackedPassword(*memory, element, characters) == Mem::Done;
    }
    *text = known ? QString::fromLatin1(characters.data(), qsizetype(characters.size())) : QString();
    report(err, known ? S_OK : E_FAIL);
    return known ? S_OK : E_FAIL;
}

// An empty console password counts as a match whatever the preferences hold; otherwise both texts
// must be equal.
bool CorvanIMemAPI::MAPI_passwordsMatch(Result* err) {
    report(err, S_OK);
    QString ofConsole, kept;
    MAPI_password(&ofConsole, kUK_Password_Admin, FromMemory, nullptr);
    MAPI_password(&kept, kUK_Password_Admin, FromPreferences, nullptr);
    return ofConsole.isEmpty() || ofConsole == kept;
}
