#pragma once

#include "control/entry.h"
#include "control/lookup.h"
#include "game/menus/menus_part.h"
#include "system/crypto/blowfish_key.h"

// Data about the player's account, which several pages and dialogs share.
class CAccountFields : public CGameMenusPart {
    MW_PART(CAccountFields, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void ForgetAccount() override { WipeText(OnlineAccount_PassNew); }

    CFastString OnlineAccount_Login, OnlineAccount_Pass, OnlineAccount_PassNew, OnlineAccount_PassConfirm,
        OnlineAccount_EMail, OnlineAccount_EMailConfirm;
    // OnlineAccount_Path is the path of the zone that the player has chosen for a new account.
    CFastStringInt OnlineAccount_NickName, OnlineAccount_Path;
    bool OnlineAccount_AcceptNews = false;

private:
    bool IsPasswordRemembered() const;
    void TogglePasswordRemembered(const bool&) { OnRememberPassword(); }
    void OnRememberPassword();
};

// Wipes a typed password when this object is created, and again when it is destroyed.
class CPasswordWiper {
public:
    explicit CPasswordWiper(CFastString& text) : m_Text(text) { WipeText(m_Text); }
    CPasswordWiper(const CPasswordWiper&) = delete;
    ~CPasswordWiper() { WipeText(m_Text); }

private:
    CFastString& m_Text;
};

inline void LimitEntry(CControlBase* screen, const char* name, u32 length)
{
    if (auto* const entry = FindNamed<CControlEntry>(screen, name)) entry->MaxLength = length;
}
// Limits the entry for a new password or address. The entry takes more than is allowed, so that the dialog can say that
// the text is too long. Otherwise, its end would be lost without a word.
inline void LimitNewEntry(CControlBase* screen, const char* name, u32 length) { LimitEntry(screen, name, 2 * length); }
void LimitNewAccountEntries(CControlBase* screen); // limits the entries for a new login and its password
