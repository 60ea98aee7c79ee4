/*
 * Shows the login, nickname and avatar of a player profile, which it reads through the profile's
 * account settings. Either the profile or its settings can be absent, so the methods go through
 * GetAccount and handle null. The avatar is no bound member value: BindActions looks it up by name
 * and sets the button's icons. SetNickName is the one method here that changes the profile.
 */
#include "game/cards/kinds/profile.h"

#include "control/button.h"
#include "core/text/i18n.h"
#include "function/enum.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "system/packs/pack_desc.h"

MW_CLASS_TABLE(CGameControlCardProfile) = {
    .ClassId = 0x030C7000,
    .Factory = MwNew<CGameControlCardProfile>,
    .Members = {
        SHOWS_BY(StrLogin, GetLogin),
        VALUE(CFastStringInt, StrNickName, GET(GetNickName), SET(SetNickName)),
        VALUE(CMwNod*, Avatar, GET(GetNoAvatar), SET(OnChooseAvatar)),
        ACTION(OnChooseProfile),
        ACTION(OnRemoveProfile),
        ACTION(OnConnectProfile),
    },
};

constexpr SGameCardChild CGameControlCardProfile::kChilds[] = {
    { "EntryLogin", "StrLogin" },
    { "EntryNickname", "StrNickName" },
    { "ButtonAvatar", nullptr, SChild::AsItIs },
    { "ButtonChooseProfile", "OnChooseProfile" },
    { "ButtonRemove", "OnRemoveProfile" },
    { "ButtonConnect", "OnConnectProfile" },
};
CGameControlCardProfile::CGameControlCardProfile() : CGameCardOf(kChilds) {}

CGamePlayerProfileChunk_AccountSettings* CGameControlCardProfile::GetAccount() const
{
    return GetDisplayed() ? GetDisplayed()->AccountSettings.Get() : nullptr;
}

void CGameControlCardProfile::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    auto* const button = GetListedChild<CControlButton>("ButtonAvatar");
    const CMwNodRef<CGameAvatar> avatar =
        GetAccount() ? g_PlayerServices.FindAvatar(GetAccount()->AvatarName) : nullptr;
    // Without an account or a matching avatar, the button keeps the icons it already has.
    if (!button || !avatar) return;
    button->SetIcons(avatar->MakeImageFunc().Get());
    button->Draw();
}

CFastStringInt CGameControlCardProfile::GetLogin() const
{
    // There are three cases: no account gives "Undefined", a validated login is shown as it is,
    // and a login that is not validated yet shows as the translated "None".
    if (!GetAccount()) return u"Undefined";
    if (GetAccount()->LoginValidated) return Widen(GetAccount()->OnlineLogin);
    return CFastStringInt(CClassicI18n::s_Instance.Translate(u"None"));
}

CFastStringInt CGameControlCardProfile::GetNickName() const { return GetAccount() ? GetAccount()->NickName : u""; }

void CGameControlCardProfile::SetNickName(const CFastStringInt& name)
{
    CGamePlayerProfileChunk_AccountSettings* const account = GetAccount();
    // A name such as "$f00 " has nothing but a space left without its style codes, so it is
    // refused.
    const bool hasLetters = StripStyleCodes(name).find_first_not_of(u' ') != name.npos;
    // An unchanged name also ends here, so it neither marks a choice as unsent nor moves the date
    // of the last change.
    if (!account || account->NickName == name || !hasLetters) return;
    account->SetNickName(name);
    account->Logins->UnsentChoices.NickName = true; // the next sign-in may send the nickname to the online account
    if (account->HasOnlineAccount()) SetPackedTimeLocalNow(account->LastProfileChangeLocalTime);
    // This comes last, so whoever is told finds the new nickname already stored.
    g_PlayerServices.OnNickNameChanged(*GetDisplayed());
}
