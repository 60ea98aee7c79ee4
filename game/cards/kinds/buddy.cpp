/*
 * Shows one buddy on a card: a name, a status and a picture. The child table ties each control to
 * a computed member or to an action, and the three getters work out those members from the
 * displayed buddy, with an empty result when there is none.
 */
#include "game/cards/kinds/buddy.h"

#include "core/text/i18n.h"
#include "game/current_game.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/resources.h"
#include "game/scores/league.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "system/packs/pack_desc.h"

MW_CLASS_TABLE(CGameControlCardBuddy) = {
    .ClassId = 0x03152000,
    .Factory = MwNew<CGameControlCardBuddy>,
    .Members = {
        SHOWS_BY(StrLoginOrNickName, GetLoginOrNickName),
        SHOWS_BY(StrStatus, GetStatus),
        SHOWS_BY(AvatarOrLeague, GetAvatarOrLeague),
    },
};

// The second string must match a member of the class table: `StrStatus`, for example, gets its
// text from `GetStatus`.
constexpr SGameCardChild CGameControlCardBuddy::kChilds[] = {
    { "EntryLoginOrNickName", "StrLoginOrNickName" },
    { "EntryStatus", "StrStatus" },
    { "ButtonLogo", "AvatarOrLeague" },
    { .Name = "ButtonRemove", .Action = SChild::Runs(&Self::OnRemove) },
    { .Name = "ButtonSendMessage", .Action = SChild::Runs(&Self::OnSendMessage) },
};
CGameControlCardBuddy::CGameControlCardBuddy() : CGameCardOf(kChilds) {}

CFastStringInt CGameControlCardBuddy::GetLoginOrNickName() const
{
    const CGameBuddy* const buddy = GetDisplayed();
    if (!buddy) return {};
    return buddy->NickName.empty() ? Widen(buddy->Login) : buddy->NickName;
}

CFastStringInt CGameControlCardBuddy::GetStatus() const
{
    const CGameBuddy* const buddy = GetDisplayed();
    if (!buddy) return {};
    // The first case that fits wins, so a buddy on a server counts as playing whatever `IsOnline`
    // says. `Invited` matters only for a buddy who is not online and has `WaitingConfirmation`
    // set.
    const char16_t* const status = buddy->Server                 ? u"Playing online. Click to join!"
                                   : buddy->IsOnline             ? u"Connected"
                                   : !buddy->WaitingConfirmation ? u"Offline"
                                   : buddy->Invited              ? u"Waiting for registration"
                                                                 : u"Waiting for confirmation";
    return CFastStringInt(CClassicI18n::s_Instance.Translate(status));
}

CMwNod* CGameControlCardBuddy::GetAvatarOrLeague() const
{
    const CGameBuddy* const buddy = GetDisplayed();
    if (!buddy) return nullptr;
    // The avatar goes before the league. Whatever `GetImage` gives is returned, even null, with no
    // step on to the logo.
    if (buddy->Avatar && g_PlayerServices.ShowsAvatars()) return buddy->Avatar->GetImage(CGameAvatar::Normal);
    CPlugFileImg* const logo = buddy->League ? buddy->League->GetLogoImage() : nullptr;
    // Without resources there is no default logo to load, so a missing league logo gives null.
    if (logo || !CurrentGame().Resources) return logo;
    return CurrentGame().Resources->DefaultLeagueLogoBitmapFid.GetOrLoad();
}
