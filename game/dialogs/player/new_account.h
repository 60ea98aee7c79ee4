#pragma once

#include "game/dialogs/player/account_fields.h"

// The pages of a new account. What the player types goes to the client of the master server, whose Subscribe comes
// next. It stays on the pages as long as this lives, so that he may come back to them.
class CNewAccountPages {
public:
    explicit CNewAccountPages(CMwNodRef<CGameCtnMenus> menus);
    CNewAccountPages(const CNewAccountPages&) = delete;

    CMwRoutineOf<bool> DialogOnlineAccount() const;          // login and password; false: cancelled
    CMwRoutineOf<bool> DialogOnlineAccountPersonnal() const; // address and zone; false: back to the login

private:
    const CMwNodRef<CGameCtnMenus> m_Menus;
    CAccountFields& m_Typed;
    const CTypedPassword m_Password{ m_Typed.OnlineAccount_Pass }, m_Confirmation{ m_Typed.OnlineAccount_PassConfirm };
};

// The account as it is now, for the player to keep.
struct SOnlineAccountInfo {
    CFastStringInt Title;
    CFastString Login, Password;
    bool HasEMail = false;
};
CMwRoutine ShowDialogOnlineAccountInfo(CMwNodRef<CGameCtnMenus> menus, SOnlineAccountInfo info);
