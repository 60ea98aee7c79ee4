#pragma once

#include "game/dialogs/player/account_fields.h"

// The pages that ask for the data of a new account. They give what the player types to the client of the master server,
// whose Subscribe comes next. The texts stay on the pages as long as this object lives, so that the player can come
// back to them.
class CNewAccountPages {
public:
    explicit CNewAccountPages(CMwNodRef<CGameCtnMenus> menus);
    CNewAccountPages(const CNewAccountPages&) = delete;

    CMwRoutineOf<bool> DialogOnlineAccount() const;          // login and password; false: cancelled
    CMwRoutineOf<bool> DialogOnlineAccountPersonnal() const; // mail address and zone; false: back to the login

private:
    const CMwNodRef<CGameCtnMenus> m_Menus;
    CAccountFields& m_Typed;
    const CTypedPassword m_Password{ m_Typed.OnlineAccount_Pass }, m_Confirmation{ m_Typed.OnlineAccount_PassConfirm };
};

// Shows the data of the account, for the player to keep.
struct SOnlineAccountInfo {
    CFastStringInt Title;
    CFastString Login, Password;
    bool HasEMail = false;
};
CMwRoutine ShowDialogOnlineAccountInfo(CMwNodRef<CGameCtnMenus> menus, SOnlineAccountInfo info);
