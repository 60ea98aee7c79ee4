#pragma once

#include "game/dialogs/player/account_fields.h"

// The pages that ask for the data of a new account. `CGameMasterServer` gets what the player types, and creates the
// account when its `Subscribe` is called afterwards. The texts stay on the pages as long as this object lives, so that
// the player can come back to them.
class CNewAccountPages {
public:
    explicit CNewAccountPages(CMwNodRef<CGameCtnMenus> menus);
    CNewAccountPages(const CNewAccountPages&) = delete;

    CMwRoutineOf<bool> DialogOnlineAccount() const; // asks for login and password; returns false if the player cancels
    // asks for mail address and zone; returns false if the player goes back to the login
    CMwRoutineOf<bool> DialogOnlineAccountPersonnal() const;

private:
    const CMwNodRef<CGameCtnMenus> m_Menus;
    CAccountFields& m_Typed;
    const CPasswordWiper m_Password{ m_Typed.OnlineAccount_Pass }, m_Confirmation{ m_Typed.OnlineAccount_PassConfirm };
};

// An account whose login and password the player can copy from a dialog.
struct SOnlineAccountInfo {
    CFastStringInt Title;
    CFastString Login, Password;
    bool HasEMail = false;
};
CMwRoutine ShowDialogOnlineAccountInfo(CMwNodRef<CGameCtnMenus> menus, SOnlineAccountInfo info);
