/*
 * Looks up the frames of the start-up page, the main page and the page of further profile settings
 * by name, binds their controls and shows them. MenuMain tries the action MenuHome first and falls
 * back to ShowUsualMainPage, which also clears the chosen map, campaign and pending server. That
 * is why JoinPendingServer has to take the server before the main page appears. The settings page
 * binds its buttons to members of the profile's own objects, while the trail colour reaches the
 * current profile through a listener.
 */
#include "game/menu_pages/main_page.h"

#include "control/label.h"
#include "game/application/ctn_app.h"
#include "game/application/settings.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menu_pages/solo/campaign_rows.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/ctn_server_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/titles/title.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "system/fids.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CMainPage, MenusPart<CMainPage>) = { 0x020, {
    ACTION(MenuMain),
    MENU_RESULT(MenuMain_OnQuit, Quit),
    MENU_RESULT(MenuTitleExtra, PlayOnInternet),
    ACTION(MenuProfileAdvanced),
    // Where the cards of a title's main page lead.
    MENU_RESULT(MenuDrovaSphere_OnCardSolo, Solo),
    MENU_RESULT(MenuDrovaSphere_OnCardMultiLocal, LocalGames),
    MENU_RESULT(MenuDrovaSphere_OnCardMultiplayer, Online),
    MENU_RESULT(MenuDrovaSphere_OnCardEditor, Editors),
    MENU_RESULT(MenuDrovaSphere_OnCardProfile, Profile),
} };
// clang-format on

void CMainPage::MenuStartUp()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameMenuStartUp");
    auto* const background = FindNamed<CControlLabel>(frame, "QuadBg");
    // The picture is asked for only if the label exists. Without a label or a picture, the frame
    // is shown with the background it already has.
    if (CPlugFileImg* const picture = background ? CPlugEngine::GetStartUpPicture() : nullptr) {
        background->Bitmap = new CPlugBitmap; // a new one, because labels of other pages can share the former one
        background->Bitmap->SetImage(picture);
        background->Draw();
    }
    Menus.ShowPageFrame(frame);
}

void CMainPage::MenuMain()
{
    // ResetMenuState is called only on the fallback path here, so a page shown by MenuHome has to
    // call it itself.
    if (!Menus.RunAction("MenuHome")) ShowUsualMainPage();
}

// Returns whether the page behind "CardSolo" has anything to play. This page also offers the maps that belong to no
// campaign.
static bool HasSoloContent(const CGameCtnMenus& menus)
{
    const auto isMap = [](const auto& info) { return !info->IsFolder(); };
    // Without a title the answer is yes at once. With a title and no campaign, the cache decides:
    // if it holds nothing but folders, the answer is no, and a single map in it turns the answer
    // to yes.
    return !CurrentGame().Title || !ListCampaigns(menus.App.Get(), false).empty() ||
           std::ranges::any_of(MapInfoCache().GetInfos(), isMap);
}

void CMainPage::ShowUsualMainPage()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameMain");
    Menus.SetupCardHeader(frame, {}, {}, {});
    ResetMenuState();
    // These controls are in neither of the tables below, so nothing here shows them again. A frame
    // may lack some of them.
    for (const char* name : { "CardShare", "CardInvite", "QuadShareBlink", "FrameDrovalink", "FrameBuddies" })
        SetControlVisible(FindControlByName(frame, name), false);
    // Both tables bind the same cards and differ in the actions. HasSoloContent is asked again
    // each time the page is shown, so a first map or campaign brings CardSolo back the next time.
    if (Menus.IsKindOf(ClassIdOf<CGameCtnMenusDrovaSphere>))
        BindMenuControls(Menus, frame,
                         { { "CardSolo", "MenuDrovaSphere_OnCardSolo", { .IsHidden = !HasSoloContent(Menus) } },
                           { "CardGroup", "", { .IsHidden = true } },
                           { "CardMultiplayer", "MenuDrovaSphere_OnCardMultiplayer" },
                           { "CardMultiLocal", "MenuDrovaSphere_OnCardMultiLocal" },
                           { "CardEditor", "MenuDrovaSphere_OnCardEditor" },
                           { "CardProfile", "MenuDrovaSphere_OnCardProfile" },
                           { "CardBack", "MenuDrovaSphere_AskQuit" } });
    else
        BindMenuControls(Menus, frame,
                         { { "CardSolo", "MenuCampaigns_Show" },
                           { "CardGroup", "MenuGroupCampaigns_Show" },
                           { "CardMultiplayer", "MenuMain_OnMultiplayer" },
                           { "CardMultiLocal", "MenuMultiLocal" },
                           { "CardEditor", "MenuEditors" },
                           { "CardProfile", "MenuProfile" },
                           { "CardBack", "MenuMain_OnQuit" } });
    // MenuPlayChallenge remembers this value as the page to return to when the player leaves the
    // map browser.
    Menus.CurrentPage = EMenuPage::Main;
    Menus.ShowPageFrame(frame);
}

void CMainPage::ResetMenuState()
{
    Menus.SelectedChallengeInfo = {};
    PendingServer = nullptr;
    if (Menus.App) Menus.App->CurrentCampaign = nullptr;
}

bool CMainPage::JoinPendingServer()
{
    // The exchange empties PendingServer before the checks, so one choice leads to at most one
    // request. The server is forgotten even if there is no application to ask. The local reference
    // keeps the server info alive until the request is filled in.
    const CMwNodRef<CGameCtnNetServerInfo> host = std::exchange(PendingServer, nullptr);
    if (!host || !Menus.App) return false;
    // A server is addressed by its login, any other host by its host name. An entry that has just
    // the host name "home" gives the request Server = "home".
    Menus.App->ServerRequest = { .Kind = SGameServerRequest::Join,
                                 .IsLan = false,
                                 .Server = host->IsServer() ? host->Login : *host->GetServerHostName() };
    return true;
}

void CMainPage::WarnOfNewerAccount()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    // m_Warned is set only right before the message, so a call that ends here because the dialogs
    // or the account settings are not there yet can still warn later. Only the last warned profile
    // is remembered: after a warning for a second profile, the first one would be warned again.
    if (!profile || profile == m_Warned.Get() || !profile->AccountSettings || !Menus.BasicDialogs) return;
    if (!profile->AccountSettings->IsReadInPart()) return;
    m_Warned = profile;
    Menus.BasicDialogs->DoMessage(u"A newer version of the game has changed your account.\nWhat you change in it here "
                                  u"will not be kept.",
                                  u"OK");
}

// Shows the page with further settings of the profile. The controls of the page change the profile directly.
void CMainPage::MenuProfileAdvanced()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameProfileAdvanced");
    Menus.SetupCardHeader(frame, {}, {}, {});
    const CGameCtnApp* const app = Menus.App.Get();
    // An account can also be disconnected offline. Otherwise a player whose account no longer exists could never
    // disconnect it, because no login succeeds.
    const auto* const own = GetSignedInOrCurrentAccount();
    // Without any account at all, `own` is null and the button is disabled.
    const bool hasAccount = own && own->HasOnlineAccount();
    BindMenuControls(
        Menus, frame,
        { { "CardBack", "MenuProfile_Launch" },
          { "ButtonDisconnectAccount", "MenuProfile_OnDisconnectAccount", { .IsDisabled = !hasAccount } } });

    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const bool isRestricted = CurrentGame().RefusesCustomData;
    // The game settings depend on the title to which the profile is bound, so the page has to be
    // opened again after a change of title. Otherwise its buttons would keep the owner that was
    // looked up here.
    CMwNod* const game = profile ? &profile->GetGameSettings() : nullptr;
    CMwNod* const account = profile ? &profile->EnsureAccountSettings() : nullptr;
    // The rows have three different owners: the game settings, the account settings and the
    // profile itself. Without a profile all of them are null, and the loop still passes on each
    // row with its state.
    const struct {
        const char* Control;
        CMwNod* Owner;
        const char* Member;
        SControlAvailability State = {};
    } options[] = {
        { "ButtonEnableAvatars", game, "EnableAvatars", { .IsDisabled = isRestricted } },
        { "ButtonEnableChat", game, "EnableChat", { .IsDisabled = isRestricted } },
        { "ButtonCarSkinGeom", game, "EnablePlayerSkinGeom", { .IsDisabled = app && !CanDisplayPlayerSkins(*app) } },
        { "ButtonUnlimitedHorns", game, "EnableUnlimitedHorns" },
        { "ButtonAutoSaveReplayOnMulti", game, "AutoSaveReplayOnMulti" },
        { "ButtonAutoConnect", account, "AutoConnect" },
        { "ButtonAskOpponents", profile, "AskOpponents" },
        { "ButtonDownloadGroupReplaysInSolo", game, "DownloadOfficialRecordReplaysForGroup", { .IsHidden = true } },
        { "ButtonAdvancedEditor", game, "ProposeSimpleEditor" },
    };
    for (const auto& each : options)
        BindControlMemberAndState(FindControlByName(frame, each.Control), each.Owner, each.Member, each.State);
    SetControlVisible(FindControlByName(frame, "FrameSolo"), false);
    SetControlVisible(FindControlByName(frame, "LabelDownloadGroupReplaysInSolo"), false);

    if (profile) {
        // The colour is copied as the starting value of the chooser. Later choices arrive through
        // OnTrailColor.
        const GmVec3 color = profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->LightTrailColor;
        m_TrailColorListener.Bind(FindNamed<CControlColorChooser>(frame, "ColorChooserTrail"),
                                  { color.x, color.y, color.z },
                                  MwBind<&CMainPage::OnTrailColor, GmColor, bool>(*this));
    }
    Menus.ShowPageFrame(frame);
}

void CMainPage::OnTrailColor(GmColor color, bool)
{
    // The profile is looked up again for each colour, so a choice goes to the profile that is
    // current at that moment, and to none if there is none. The flag is ignored: the colour is
    // stored whatever its value.
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get())
        profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->LightTrailColor = { color.r, color.g, color.b };
}
