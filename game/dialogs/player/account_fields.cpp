/*
 * Makes the shared account texts available to the menus by name and keeps the choice to remember
 * the password. That choice is not stored in this part but in the settings of the account, and two
 * dialogs reach it under their own names.
 */
#include "game/dialogs/player/account_fields.h"

#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "net/master/account_rules.h"

// clang-format off
MW_PART_TABLE(CAccountFields, MenusPart<CAccountFields>) = { 0x330, {
    FIELD(OnlineAccount_Login),
    FIELD(OnlineAccount_Pass),
    FIELD(OnlineAccount_PassNew),
    FIELD(OnlineAccount_PassConfirm),
    FIELD(OnlineAccount_EMail),
    FIELD(OnlineAccount_EMailConfirm),
    FIELD(OnlineAccount_NickName),
    FIELD(OnlineAccount_Path),
    FIELD(OnlineAccount_AcceptNews),
    VALUE(bool, DialogConnect_RememberOnlinePassword, GET(IsPasswordRemembered), SET(TogglePasswordRemembered)),
    VALUE(bool, DialogOnlineAccount_RememberOnlinePassword, GET(IsPasswordRemembered), SET(TogglePasswordRemembered)),
    MENUS_ACTION(DialogConnect_OnRememberPassword, OnRememberPassword),
    MENUS_ACTION(DialogOnlineAccount_OnRememberPassword, OnRememberPassword),
} };
// clang-format on

bool CAccountFields::IsPasswordRemembered() const
{
    // Reads as false while there is no account.
    return GetSignedInOrCurrentAccount() && GetSignedInOrCurrentAccount()->RememberOnlinePassword;
}

void CAccountFields::OnRememberPassword()
{
    auto* const settings = GetSignedInOrCurrentAccount();
    if (!settings) return;
    // Flips the stored value instead of taking one from the control, so each click must call this
    // just once.
    settings->RememberOnlinePassword = !settings->RememberOnlinePassword;
    // An action changes the setting behind the check box, which therefore has to be redrawn.
    if (Menus.Dialogs) RefreshControl(FindControlByName(Menus.Dialogs->GetCurrentFrame(), "CheckRememberPassword"));
}

void LimitNewAccountEntries(CControlBase* screen)
{
    // The login stops at its exact limit. Both password entries get the same larger limit, so an
    // overlong password can still be repeated in full.
    LimitEntry(screen, "EntryLogin", AccountFieldLimits.LoginMaxLength);
    LimitNewEntry(screen, "EntryPass", AccountFieldLimits.PasswordMaxLength);
    LimitNewEntry(screen, "EntryPassConfirm", AccountFieldLimits.PasswordMaxLength);
}
