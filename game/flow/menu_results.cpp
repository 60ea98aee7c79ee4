// Carries out what the player has chosen in the menus.
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/scoped_value.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/choices.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_facts.h"
#include "game/application/pending_actions.h"
#include "game/application/profiles/choose_profile.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/replays.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/dialogs/player/add_buddy.h"
#include "game/dialogs/player/choose_league.h"
#include "game/dialogs/player/group_dialogs.h"
#include "game/dialogs/player/groups.h"
#include "game/dialogs/player/horn.h"
#include "game/flow/account/account.h"
#include "game/flow/account/friends.h"
#include "game/flow/editing/next_editor.h"
#include "game/flow/main_loop.h"
#include "game/flow/replays.h"
#include "game/flow/start_up.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menu_pages/inputs_page.h"
#include "game/menu_pages/local/hot_seat_page.h"
#include "game/menu_pages/local/split_screen_pages.h"
#include "game/menu_pages/main_page.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menu_pages/platform/skin_pages.h"
#include "game/menu_pages/solo/campaign_lists.h"
#include "game/menu_pages/solo/solo_scores.h"
#include "game/menus/dialog_answers.h"
#include "game/online/ctn_server_info.h"
#include "game/online/master_server.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/identity.h"
#include "game/replays/replay_record.h"
#include "game/scores/league_manager.h"
#include "game/session/ctn_network.h"
#include "input/keys.h"
#include "input/port.h"

#include <algorithm>

using FNext = CMwRoutineOf<EMenuNext>;

// Maps to play and to edit.

// If the right Control key is held, asks whether to record the user's inputs in the editor or to play back recorded
// ones.
static CMwRoutineOf<CGameFlow::EInputsReplay> AskForInputsReplay(CGameCtnApp& app)
{
    using enum CGameFlow::EInputsReplay;
    if (!app.InputPort || !app.InputPort->IsKeyDown(SInputKey("RCONTROL"))) co_return None;
    const bool isRecorded =
        co_await AskYesNo(app.BasicDialogs, { .Message = u"Editor inputs replay.\nDo you want to playback or record?",
                                              .Yes = u"Record",
                                              .No = u"Playback" });
    co_return isRecorded ? Record : Playback;
}

static FNext MakeNewMap(CGameCtnApp& app)
{
    app.Flow->InputsReplayMode = co_await AskForInputsReplay(app);
    app.Flow->NewMapChapter = co_await ChooseCollectionForNewChallenge(app);
    if (!app.Flow->NewMapChapter) co_return EMenuNext::MainMenu;
    app.LocalGame = { .Kind = kLocalEditor };
    co_return EMenuNext::LocalPlay;
}

static FNext TakeChosenMap(CGameCtnApp& app)
{
    CGameCtnMenus& menus = *app.Menus;
    const SMenuPage page = GetMenuPage(menus.CurrentPage);
    if (page.Game == kNoLocalGame) co_return EMenuNext::MainMenu;
    app.LocalGame = { menus.SelectedChallengeInfo, page.PlaysCurrentCampaign ? app.CurrentCampaign : nullptr,
                      page.Game };
    const auto& chosen = menus.Part<CMapBrowser>().GetSelection();
    app.Flow->Playlist.assign(chosen.begin(), chosen.end());
    // Nothing is selected in the map browser if the map was chosen on a campaign's page.
    if (chosen.empty() && app.LocalGame.Map) app.Flow->Playlist = { app.LocalGame.Map };
    const CSoloScores::SRecordToBeat achieved = menus.Part<CSoloScores>().TakeRecordToBeat();
    if (achieved.Campaign) app.LocalGame.Campaign = achieved.Campaign;
    if (achieved.Opponent.Time != kNoScore && IsPlayMode(page.Game)) {
        app.Flow->OpponentResult = achieved.Opponent;
        app.LocalGame.Kind = kLocalScoreRequest;
    }
    if (page.Game != kLocalEditor) co_return EMenuNext::LocalPlay;
    co_return co_await ChooseEditorForChallenge(app) ? EMenuNext::LocalPlay : EMenuNext::MainMenu;
}

FNext CGameFlow::UpdateGame_ExecMenuResult(EMenuResult result)
{
    if (result == EMenuResult::PlayMap) co_return co_await TakeChosenMap(App);
    if (result == EMenuResult::MakeMap) co_return co_await MakeNewMap(App);
    co_return EMenuNext::NotHandled;
}

// Races against replays, and races that links ask for.

static FNext RaceReplay(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnReplayRecordInfo> info = app.PendingReplayInfo;
    if (!info) co_return EMenuNext::MainMenu;
    app.Flow->Opponent = co_await LoadMergedReplay(app, { info });
    if (!app.Flow->Opponent) co_return EMenuNext::MainMenu;
    app.Flow->OpponentResult = { info->Summary.PlayerNickname, info->Summary.BestTime };
    app.LocalGame = MakeRaceAgainstReplay(app, *app.Flow->Opponent);
    co_return EMenuNext::LocalPlay;
}

static FNext TryScoreRequest(CGameCtnApp& app)
{
    if (!app.RunningAction) co_return EMenuNext::MainMenu;
    const SGamePendingAction request = *app.RunningAction;
    const CGameFlow::SScoreClaim claim{ .NickName = request.Wides[0],
                                        .MapUid = request.Wides[1],
                                        .Time = u32(request.Numbers[1]),
                                        .Score = u32(request.Numbers[2]) };
    const CMwNodRef<CGameCtnChallengeInfo> info = MapInfoCache().FindByUidText(ToUtf8(claim.MapUid));
    const CMwNodRef<CGameCtnChallenge> map = info ? LoadChallengeQuietly(app, info->GetFid()).Map : nullptr;
    if (!map)
        co_await Tell(app, u"You need to have map %1 to execute this request.", claim.MapUid);
    else if (!app.Flow->CheckScoreAllowed(claim, *map))
        co_await Tell(app, u"This score is not valid:\n%1\nNickname, score or map name are incorrect.", claim.NickName);
    else {
        app.Flow->OpponentResult = { claim.NickName, claim.Time };
        app.LocalGame = { info, FindCampaignWithMap(app, info->MapIdent), kLocalScoreRequest };
        co_return EMenuNext::LocalPlay;
    }
    co_return EMenuNext::MainMenu;
}

static FNext TryCampaignRequest(CGameCtnApp& app)
{
    if (!app.RunningAction) co_return EMenuNext::MainMenu;
    const CFastStringInt name = Widen(app.RunningAction->Texts[2]);
    CMwNodRef<CGameCtnChallengeInfo> map;
    CMwNodRef<CGameCtnCampaign> ofMap;
    for (const auto& campaign : app.OfficialCampaigns)
        for (u32 i = 0; campaign && !map && i < campaign->GetMapCount(); ++i) {
            CGameCtnChallengeInfo* const each = campaign->GetMapByGlobalIndex(i);
            if (each && each->HasUid(app.RunningAction->Texts[2])) map = each, ofMap = campaign;
        }
    if (!map)
        co_await Tell(app, u"%1 is not part of the official campaign.", name);
    else if (!map->Unlocked)
        co_await Tell(app, u"%1 is not yet unlocked.", name);
    else {
        app.CurrentCampaign = ofMap;
        app.LocalGame = { map, ofMap, kLocalCampaignMap };
        co_return EMenuNext::LocalPlay;
    }
    co_return EMenuNext::MainMenu;
}

// Downloads the replay of a record that the player has chosen in the list of a map's records.
static FNext FetchReplay(CGameCtnApp& app)
{
    const CGameCtnChallengeInfo* const map = app.Menus->SelectedChallengeInfo.Get();
    if (map) co_await app.Flow->FetchReplay(map->MapIdent.Id, app.Menus->SelectedName);
    co_return EMenuNext::MainMenu;
}

// Games with other players.

// Runs the menus and games of the network. On the internet, players must prove to servers that their logins are theirs.
static FNext PlayOnline(CGameCtnApp& app, bool isOnInternet)
{
    const CMwNodRef<CGameNetwork> network = app.Network;
    if (!network) co_return EMenuNext::MainMenu;
    const CScopedValue page(app.Menus->CurrentPage, EMenuPage::Servers);
    app.Flow->SetGameState(kNetMenus);
    struct CPlayingOnline {
        const CMwNodLink<CGameMasterServer> Server;
        ~CPlayingOnline()
        {
            if (Server) Server->IsPlayingOnline = false;
        }
    };
    const CPlayingOnline online{ app.Game.MasterServer };
    const CSessionMenus::CMenusLentToSession menus(*app.Menus, *network);
    if (online.Server) online.Server->IsPlayingOnline = isOnInternet && online.Server->IsConnected;
    co_await network->MainLoop();
    // PendingJoin is a server of another title. After that title is loaded, PlayAsAsked joins the server, and reads
    // from IsLan whether it is in the local network.
    if (network->PendingJoin) app.ServerRequest.IsLan = !isOnInternet;
    RefreshChallengeInfos(app);
    app.SaveCurrentProfile();
    co_return EMenuNext::MainMenu;
}

static FNext PlayAsAsked(CGameCtnApp& app) { return PlayOnline(app, !app.ServerRequest.IsLan); }

// Returns whether a networked game was asked for, for example by a link or a tool.
static bool IsGameRequested(const CGameCtnApp& app) { return app.ServerRequest.Kind != SGameServerRequest::None; }

static FNext PlayOnInternet(CGameCtnApp& app)
{
    if (IsGameRequested(app)) co_return co_await PlayAsAsked(app);
    const auto* const account = GetSignedInOrCurrentAccount();
    const bool hasLeft = account && !account->HasOnlineAccount() && account->AskForAccountConversion;
    const bool isOnline = app.Game.IsConnectedToMasterServer && !hasLeft;
    if (isOnline || co_await SignInFromMenus(app)) co_return co_await PlayOnline(app, true);
    co_return EMenuNext::MainMenu;
}

static FNext PlayOnLan(CGameCtnApp& app) { return IsGameRequested(app) ? PlayAsAsked(app) : PlayOnline(app, false); }

// Quitting, the avatar, keys, friends, and the seats of players at this machine.

static FNext QuitFromMenus(CGameCtnApp& app)
{
    co_await QuitGame(app);
    co_return EMenuNext::MainMenu;
}
static FNext PlayOn(CGameCtnApp&) { co_return EMenuNext::LocalPlay; }

static FNext ChooseAvatar(CGameCtnApp& app)
{
    co_await app.ChooseAvatarForPlayerInfo(app.Game.Profile.Get());
    co_return EMenuNext::MainMenu;
}

static FNext BindKey(CGameCtnApp& app)
{
    co_await CInputsPage::InputsList_WaitForKey(app.Menus);
    co_return EMenuNext::MainMenu;
}

static FNext RemoveBuddy(CGameCtnApp& app)
{
    const CFastString login = app.Menus->SelectedName;
    const CFastStringInt question = FormatArgs(
        Translated(u"Are you sure you want to remove $<%1$> from your buddy list?"), { app.Menus->SelectedNickname });
    if (!login.empty() && co_await AskConsent(app.BasicDialogs, { .Message = question }))
        co_await BuddyDoAndTell(app, login, EBuddyAction::Remove);
    co_return EMenuNext::MainMenu;
}

static FNext JoinPlayer(CGameCtnApp& app)
{
    const CFastString login = app.Menus->SelectedName;
    CMwNodRef<CGameBuddy> player = TakeClickedMember(*app.Menus);
    if (auto* const account = GetSignedInOrCurrentAccount(); account && !player) player = account->FindBuddy(login);
    const CMwNodRef<CGameCtnNetServerInfo> host = NodAs<CGameCtnNetServerInfo>(player ? player->Server.Get() : nullptr);
    if (!host) co_return EMenuNext::MainMenu;
    const CFastStringInt question =
        FormatArgs(Translated(u"Are you sure you want to join your buddy on the server $<%1$>?"), { host->ServerName });
    if (co_await AskYesNo(app.BasicDialogs, { .Message = question }))
        app.Menus->Part<CMainPage>().PendingServer = host; // the menus join this server
    co_return EMenuNext::MainMenu;
}

// Lets the player choose a profile of this machine for the seat that was picked.
template <class Page> static FNext ChooseLocalPlayer(CGameCtnApp& app)
{
    const SChosenProfile chosen =
        co_await ChooseOrCreateProfileDialog(app, { .CanDelete = true, .CanAdd = true, .CreatesInDialog = true });
    if (chosen.Profile && !app.Menus->Part<Page>().GivePickedSeat(*chosen.Profile))
        co_await Tell(app, u"Player already selected!");
    co_return EMenuNext::MainMenu;
}

// The profile page. ShowProfilePage opens it, also when the player comes back from one of its dialogs.

static FNext ShowProfilePage(CGameCtnApp& app)
{
    const bool areKnown = co_await EnsureSubscribedGroups(app);
    app.Menus->Part<CProfilePage>().AreGroupsUnavailable = !areKnown;
    app.Menus->CurrentPage = EMenuPage::Profile;
    co_return EMenuNext::MainMenu;
}

static FNext EditProfile(CGameCtnApp& app)
{
    app.Menus->Part<CProfilePage>().MenuProfile_PrepareEdit();
    return ShowProfilePage(app);
}

static FNext ChooseHorn(CGameCtnApp& app)
{
    co_await MenuProfile_AskGeneralHorn(app);
    co_return EMenuNext::MainMenu;
}

// Skins and animations, then further tasks of the profile page. The pages of the skins lead back to the page that they
// were opened from.

static FNext ChooseSkins(CGameCtnApp& app)
{
    co_await CSkinPages::MenuProfile_ChooseSkin(app.Menus);
    co_return EMenuNext::MainMenu;
}

static FNext EditSkins(CGameCtnApp& app)
{
    co_await CSkinPages::MenuSkinEditor(app.Menus);
    co_return EMenuNext::MainMenu;
}

static FNext EditAnimations(CGameCtnApp& app)
{
    co_await OpenAnimationEditor(app);
    co_return EMenuNext::MainMenu;
}

static FNext AddGroup(CGameCtnApp& app)
{
    co_await DialogAddGroup(app);
    co_return co_await ShowProfilePage(app);
}

static FNext ManageGroup(CGameCtnApp& app)
{
    co_await DialogManageGroup(app, app.Menus->Part<CProfilePage>().Menu_GroupToManage);
    if (app.Menus->MenuResult == EMenuResult::JoinPlayer) co_return co_await JoinPlayer(app);
    co_return co_await ShowProfilePage(app);
}

static FNext ChooseZone(CGameCtnApp& app)
{
    const CMwNodRef<CGameLeague> zone = co_await DialogChooseLeague(app.Menus, true);
    if (zone) app.Menus->Part<CProfilePage>().OnlineAccount_NewLeague = zone;
    co_return co_await ShowProfilePage(app);
}

static FNext ChangePassword(CGameCtnApp& app)
{
    CFastString password = co_await ChangeOnlineAccountPassword(app);
    if (!password.empty()) app.Menus->Part<CAccountFields>().OnlineAccount_PassNew = std::move(password);
    co_return co_await ShowProfilePage(app);
}

static FNext SaveProfilePage(CGameCtnApp& app)
{
    const SGameAccountPage page = app.Menus->Part<CProfilePage>().GetPageContent();
    // If the master server has not taken the changes of the profile, and the player wants to try again, the profile
    // page opens again with what was typed. A link that has led away from the page would lose this.
    if (!co_await CommitMenuProfileRemoteData(app, page)) {
        DropPendingActions(app);
        co_return co_await ShowProfilePage(app);
    }
    CPasswordWiper(app.Menus->Part<CAccountFields>().OnlineAccount_PassNew); // the password must not outlive its page
    app.Menus->CurrentPage = EMenuPage::Main;
    co_return EMenuNext::MainMenu;
}

// After AddGroupWithCampaign and ManageGroupWithCampaign, the page with the campaigns of groups is shown again, unless
// the player joins a server on which a member of a group plays.

static FNext AddGroupWithCampaign(CGameCtnApp& app)
{
    co_await DialogAddGroup(app);
    co_return EMenuNext::MainMenu;
}

static FNext ManageGroupWithCampaign(CGameCtnApp& app)
{
    co_await DialogManageGroup(app, app.Menus->Part<CCampaignLists>().GroupToManage);
    if (app.Menus->MenuResult == EMenuResult::JoinPlayer) co_return co_await JoinPlayer(app);
    co_return EMenuNext::MainMenu;
}

// Opens a page to which a card of the main page leads.
template <EMenuPage Page> static FNext ShowPage(CGameCtnApp& app)
{
    app.Menus->CurrentPage = Page;
    co_return EMenuNext::MainMenu;
}

static FNext AddBuddy(CGameCtnApp& app)
{
    co_await DialogAddOrInviteBuddy(app, false);
    co_return EMenuNext::MainMenu;
}

static FNext InviteByMail(CGameCtnApp& app)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!server || server->SubscribeEMail.empty())
        co_await ShowMessage(app.BasicDialogs,
                             Translated(u"You need to enter your own email address in your profile first!"));
    else {
        if (CGamePlayerProfile* const profile = app.Game.Profile.Get())
            profile->GetInterfaceSettings().ClickedOnShare = true;
        co_await DialogAddOrInviteBuddy(app, true);
    }
    co_return EMenuNext::MainMenu;
}

// The tasks for the results that UpdateGame_ExecMenuResult does not handle. Results without a task lead back to the
// main menu.
using EResult = EMenuResult;
static constexpr struct SMenuTask {
    EMenuResult Result;
    EGameState State; // the game enters this state before Run is called; with kStateMenus, it keeps its state
    FNext (*Run)(CGameCtnApp&);
} kMenuTasks[] = {
    { EResult::WatchReplays, kStateReplay, OfferReplayActions },
    { EResult::OpenReplay, kStateQuickReplay, OfferToRaceOrWatchReplay },
    { EResult::EditAnimations, kStateAnimationEditor, EditAnimations },
    { EResult::RaceReplay, kStateOpponent, RaceReplay },
    { EResult::TryScore, kStateScoreRequest, TryScoreRequest },
    { EResult::TryCampaignMap, kStateCampaignRequest, TryCampaignRequest },
    { EResult::Quit, kStateQuit, QuitFromMenus },
    { EResult::SeatInHotSeat, kStateMenus, ChooseLocalPlayer<CHotSeatPage> },
    { EResult::SeatAtScreen, kStateMenus, ChooseLocalPlayer<CSplitScreenPages> },
    { EResult::ChooseAvatar, kStateMenus, ChooseAvatar },
    { EResult::ChooseHorn, kStateMenus, ChooseHorn },
    { EResult::EditProfile, kStateMenus, EditProfile },
    { EResult::ChooseSkins, kStateMenus, ChooseSkins },
    { EResult::EditSkins, kStateSkinEditor, EditSkins },
    { EResult::PlayOn, kStateMenus, PlayOn },
    { EResult::AddBuddy, kStateMenus, AddBuddy },
    { EResult::InviteByMail, kStateMenus, InviteByMail },
    { EResult::JoinPlayer, kStateMenus, JoinPlayer },
    { EResult::RemoveBuddy, kStateMenus, RemoveBuddy },
    { EResult::PlayOnInternet, kStateMenus, PlayOnInternet },
    { EResult::PlayInLan, kStateMenus, PlayOnLan },
    { EResult::PlayAsAsked, kStateMenus, PlayAsAsked },
    { EResult::AddGroup, kStateMenus, AddGroup },
    { EResult::RemoveGroup, kStateMenus, PlayOn },
    { EResult::ManageGroup, kStateMenus, ManageGroup },
    { EResult::ChooseZone, kStateMenus, ChooseZone },
    { EResult::SaveProfile, kStateMenus, SaveProfilePage },
    { EResult::ChangePassword, kStateMenus, ChangePassword },
    { EResult::FetchReplay, kStateMenus, FetchReplay },
    { EResult::BindKey, kStateMenus, BindKey },
    { EResult::Solo, kStateMenus, ShowPage<EMenuPage::Campaigns> },
    { EResult::LocalGames, kStateMenus, ShowPage<EMenuPage::LocalGames> },
    { EResult::Online, kStateMenus, PlayOnInternet },
    { EResult::Editors, kStateMenus, ShowPage<EMenuPage::Editors> },
    { EResult::Profile, kStateMenus, EditProfile },
    { EResult::AddCampaignGroup, kStateMenus, AddGroupWithCampaign },
    { EResult::ManageCampaignGroup, kStateMenus, ManageGroupWithCampaign },
};

FNext RunMenuResult(CGameCtnApp& app, EMenuResult result)
{
    const SMenuTask* const task = std::ranges::find(kMenuTasks, result, &SMenuTask::Result);
    if (task == std::end(kMenuTasks)) {
        Log(Format("The menus gave the unknown result %u: the main menu follows.", u32(result)));
        co_return EMenuNext::MainMenu;
    }
    if (task->State != kStateMenus) app.Flow->SetGameState(task->State);
    co_return co_await task->Run(app);
}
