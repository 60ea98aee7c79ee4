/*
 * Runs the player dialog as a routine that goes round once per frame until the dialog is answered,
 * the task is aborted, or a kick or ban has been dealt with. The buttons for requests only note
 * what is wanted and for whom. Run picks the note up in its next round and awaits HandleRequest.
 * The buttons for the previous and next player act at once instead: ShowPlayer finds a person,
 * FillCard fills the controls, and ShowVehicle puts that player's vehicle into the preview. The
 * preview exists only while Run is active, and ShowPlayer does nothing without it.
 */
#include "game/menu_pages/platform/player_profile.h"

#include "core/commands/clock.h"
#include "game/application/account/buddies.h"
#include "game/application/translated.h"
#include "game/dialogs/player/horn.h"
#include "game/dialogs/player/official_tags.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/zone_flags.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "game/online/master_server.h"
#include "game/players/buddy.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/scene/game_scene.h"
#include "game/session/ctn_network.h"
#include "game/session/players.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/in_game_dialogs.h"
#include "game/session/tools/player_methods.h"
#include "game/session/tools/votes.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

// clang-format off
MW_PART_TABLE(CSessionPlayersDialog, MenusPart<CSessionPlayersDialog>) = { 0xA20, {
    ACTION(DialogPlayerProfile),
    ACTION(DialogPlayerProfile_OnOk),
    ACTION(DialogPlayerProfile_OnPrevPlayer),
    ACTION(DialogPlayerProfile_OnNextPlayer),
    ACTION(DialogPlayerProfile_OnHorn),
    MENUS_ACTION(DialogPlayerProfile_Buddy, RequestForShownPlayer<Self::ERequest::AddBuddy>),
    MENUS_ACTION(DialogPlayerProfile_Abuse, RequestForShownPlayer<Self::ERequest::ReportAbuse>),
    MENUS_ACTION(DialogPlayerProfile_Kick, RequestForShownPlayer<Self::ERequest::Kick>),
    MENUS_ACTION(DialogPlayerProfile_Ban, RequestForShownPlayer<Self::ERequest::Ban>),
} };
// clang-format on

static constexpr u32 kPatience = 60000; // how long to wait for the player's answer, in ms

CControlBase* CSessionPlayersDialog::Find(const char* name) const { return FindControlByName(m_Frame.Get(), name); }

CMwRoutine CSessionPlayersDialog::Run()
{
    const CMwNodRef<CGameCtnNetwork> session = Menus.Network.Get();
    m_Frame = Menus.FindDialog("FramePlayerProfile");
    if (!session || !m_Frame) co_return;
    BindMenuControls(Menus, m_Frame.Get(),
                     { { "ButtonOk", "DialogPlayerProfile_OnOk" },
                       { "ButtonPrev", "DialogPlayerProfile_OnPrevPlayer" },
                       { "ButtonNext", "DialogPlayerProfile_OnNextPlayer" },
                       { "ButtonHorn", "DialogPlayerProfile_OnHorn" },
                       { "ButtonBuddy", "DialogPlayerProfile_Buddy" },
                       { "ButtonAbuse", "DialogPlayerProfile_Abuse" },
                       { "ButtonKick", "DialogPlayerProfile_Kick" },
                       { "ButtonBan", "DialogPlayerProfile_Ban" },
                       { "ButtonValidate", "", { .IsHidden = true } } });
    // A host sends players away directly, while others can only call a vote, so the captions
    // differ.
    SetControlText(Find("ButtonKick"), Translated(session->IsHosting ? u"Kick" : u"CallVote kick"));
    SetControlText(Find("ButtonBan"), Translated(session->IsHosting ? u"Ban" : u"CallVote ban"));
    m_AvatarAndTags.Bind(FindNamed<CControlContainer>(m_Frame.Get(), "FrameAvatarControlBig"));

    const CShownMenuDialog shown(Menus, Menus.ShowDialog(m_Frame.Get()));
    // Clears the members on every way out of Run, including an abort by the OK button. As the
    // later local, `end` is destroyed before `shown`. m_Index is kept, so the dialog opens next
    // time at the same place in the list.
    const struct SEnd {
        ~SEnd()
        {
            Dialog.m_Preview = nullptr;
            Dialog.m_PreviewGameScene = nullptr;
            Dialog.m_Shown = Dialog.m_Target = nullptr;
        }
        CSessionPlayersDialog& Dialog;
    } end{ *this };
    // Drops a click that was left over from an earlier run.
    m_Request = ERequest::None;
    m_Start = MwGetTime(EMwClock::Computer);
    m_Preview = std::make_unique<CGameCtnMenuProfileScene>(
        SMenuSceneContext{ .Viewport = Menus.App ? Menus.App->Viewport : CMwNodLink<CHmsViewport>() });
    m_Preview->LoadScene(nullptr);
    CControlBase* const room = Find("QuadCarPreview");
    // Without the control for the preview, the camera uses the default rectangle of a view.
    m_Preview->SetupCamera(room ? GetScreenRect(*room) : CGameMenuScene::SView().FovRect);
    // Needs m_Preview, which must be loaded by now. If the entry at m_Index is no person, the
    // search goes on upwards.
    ShowPlayer(m_Index, 1);

    const CMwNodLink<CControlContainer> zone = FindNamed<CControlContainer>(m_Frame.Get(), "FrameZone");
    while (shown.GetAnswer() == 0) {
        // Taking the request out makes sure that one click is carried out once. A click made while
        // HandleRequest waits stays in m_Request until the next round, and a later click replaces
        // it.
        const ERequest request = std::exchange(m_Request, ERequest::None);
        // Keeps its own reference, because another click may change m_Target while HandleRequest
        // waits. The loop stands still during that time, and so does the vehicle.
        const CMwNodRef<CGamePlayerInfo> target = m_Target;
        if (request != ERequest::None && target && co_await HandleRequest(request, target)) co_return;
        TurnVehicle();
        // The flags are shown anew in each frame, because their pictures may arrive late.
        if (m_Shown) ShowZoneFlags(zone.Get(), m_Shown->ZonePath);
        co_await NextFrame();
    }
}

// Carries out `request` for `player`, whom the dialog showed when the user clicked. The dialog may show somebody else
// by the time the user has answered the question. Returns true if the dialog has to close then.
CMwRoutineOf<bool> CSessionPlayersDialog::HandleRequest(ERequest request, CMwNodRef<CGamePlayerInfo> player)
{
    if (request == ERequest::Kick || request == ERequest::Ban)
        co_return co_await KickOrBanIfConfirmed(player, request == ERequest::Ban);
    // Run never passes None, so the branch after this one is for AddBuddy. Neither of the two
    // closes the dialog.
    if (request == ERequest::ReportAbuse)
        co_await AskReasonAndSendAbuse(Menus.Network.Get(), player->GetLogin());
    else {
        const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
        const auto answer = dialogs->DoAskYesNo(
            { .Message = Translated(u"Do you really want to add this player to your buddy list?") });
        // App is tested after the wait, because many frames may have passed since the click.
        if (co_await WaitForAnswer(dialogs, answer, kPatience) == EDialogAnswer::Yes && Menus.App)
            co_await BuddyDoAndTell(*Menus.App, player->GetLogin(), EBuddyAction::Add);
    }
    co_return false;
}

CMwRoutineOf<bool> CSessionPlayersDialog::KickOrBanIfConfirmed(CMwNodRef<CGamePlayerInfo> player, bool isForGood)
{
    const CMwNodRef<CGameCtnNetwork> session = Menus.Network.Get();
    // Without a session there is nobody left to show, so the dialog closes.
    if (!session) co_return true;
    const bool isHost = session->IsHosting;
    // The first index is isHost and the second isForGood, so a host who bans gets [1][1], "Do you
    // really want to ban this player?".
    static constexpr const char16_t* kQuestions[2][2] = {
        { u"Do you really want to call for a vote to kick this player?",
          u"Do you really want to call for a vote to ban this player?" },
        { u"Do you really want to kick this player?", u"Do you really want to ban this player?" }
    };
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    const auto answer = DoAskConsent(*dialogs, { .Message = Translated(kQuestions[isHost][isForGood]) });
    // Without a Yes, nothing is done and the dialog stays open.
    if (co_await WaitForAnswer(dialogs, answer, kPatience) != EDialogAnswer::Yes) co_return false;

    CFastStringInt error;
    if (!isHost) {
        const CFastString refusal = co_await (isForGood ? CallVoteBan(session.Get(), player->GetLogin())
                                                        : CallVoteKick(session.Get(), player->GetLogin()));
        // An empty refusal means that the vote was called.
        if (!refusal.empty()) error = FormatCallVoteError(refusal);
    } else if (!(isForGood ? BanPlayer : KickPlayer)(*session, *player, {})) {
        // The call itself tells only that it failed, so the reason is looked up afterwards. If the
        // check finds no obstacle either, the message ends with "Player not found."
        const CFastString obstacle = CheckKickOrBan(*session, isForGood ? "Ban" : "Kick", player->GetLogin());
        error = Translated(isForGood ? u"Unable to ban.\n Reason: " : u"Unable to kick.\n Reason: ") +
                Translated(obstacle.empty() ? u"Player not found." : FromUtf8(obstacle));
    }
    if (!error.empty()) co_await WaitForAnswer(dialogs, dialogs->DoMessage(error, u"OK"), kPatience);
    // Closes the dialog after a failure too, once the message has been dealt with.
    co_return true;
}

// The card of the selected player.

void CSessionPlayersDialog::SetFirstShownPlayer(const CGamePlayerInfo& player)
{
    // If the player is not in the list, or there is no session, m_Index keeps its value. An open
    // card does not change, because only ShowPlayer fills it.
    const CGameCtnNetwork* const session = Menus.Network.Get();
    for (u32 i = 0; session && i < session->PlayerInfos.size(); ++i)
        if (session->PlayerInfos[i].Get() == &player) m_Index = s32(i);
}

void CSessionPlayersDialog::ShowPlayer(s32 index, s32 step)
{
    const CGameCtnNetwork* const session = Menus.Network.Get();
    if (!session || !m_Frame || !m_Preview) return;
    const auto& players = session->PlayerInfos;
    const s32 count = s32(players.size());
    // Looks at each entry once at most, starting at `index` and going on in the direction of
    // `step`. Stepping back from the first of three players passes -1, which becomes 2; if that
    // entry is no person, 1 is next. The same line brings back an index that is too large because
    // players have left: with two players, 5 becomes 0.
    for (s32 tried = 0; tried < count; ++tried, index += step) {
        index = index < 0 ? count - 1 : index >= count ? 0 : index;
        auto* const player = NodAs<CGamePlayerInfo>(players[u32(index)].Get());
        if (!player || !player->IsPerson()) continue;
        m_Index = index;
        m_Shown = player;
        return FillCard(*m_Shown);
    }
    // Nobody can be shown. m_Index and m_Shown stay as they were, and the buttons that would act
    // on a player are hidden.
    for (const char* button : { "ButtonBuddy", "ButtonKick", "ButtonBan", "ButtonAbuse" })
        SetControlVisible(Find(button), false);
}

void CSessionPlayersDialog::FillCard(CGamePlayerInfo& player)
{
    const CGameCtnNetwork& session = *Menus.Network;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const bool isLoggedIn = CurrentGame().IsConnectedToMasterServer;
    // The buttons that act on another player are offered only for players of this type.
    const bool isRemote = player.PlayerType == CGameNetPlayerInfo::EPlayerType::Net;
    const bool isBuddy = profile && profile->AccountSettings && profile->AccountSettings->FindBuddy(player.GetLogin());
    // Calling a vote takes a server that allows it and at least two entries in the list.
    const bool mayVote = session.ServerInfo && session.ServerInfo->CallVoteEnabled && session.PlayerInfos.size() >= 2;
    // A host needs no check here. For others, the check for "Kick" also decides about the Ban
    // button.
    const bool canSendAway =
        session.IsHosting || (mayVote && CheckKickOrBan(session, "Kick", player.GetLogin()).empty());
    const bool mayBefriend = isLoggedIn && IsOfferedOnline("Buddies") && !isBuddy;
    // The first entry names std::pair so that the compiler can deduce the type of the list. The
    // others can then be plain braces.
    for (const auto& [button, isShown] : { std::pair("ButtonBuddy", isRemote && mayBefriend),
                                           { "ButtonKick", isRemote && canSendAway },
                                           { "ButtonBan", isRemote && canSendAway },
                                           { "ButtonAbuse", isRemote },
                                           { "EntryDescription", !player.Description.empty() },
                                           { "LabelDescription", !player.Description.empty() },
                                           { "EntryLogin", isLoggedIn },
                                           { "LabelLogin", isLoggedIn } })
        SetControlVisible(Find(button), isShown);
    SetControlUserText(Find("LabelPlayerName"), player.Name);
    BindControlMember(Find("EntryDescription"), &player, "Description");
    BindControlMember(Find("EntryLogin"), &player, "Login");
    Menus.Part<COfficialTags>().OfficialTags_Bind(m_Frame.Get(), &player, true);
    // Null is passed if avatars are turned off, so that no player's picture is asked for.
    m_AvatarAndTags.Show(g_PlayerServices.ShowsAvatars() ? &player : nullptr, 0, true);
    ShowZoneAndLadder(player);
    ShowVehicle(player);
}

void CSessionPlayersDialog::ShowZoneAndLadder(CGamePlayerInfo& player)
{
    // The zone is shown whether or not there is a ranking.
    BindControlMember(Find("EntryCountryTown"), &player, "ZonePath");
    SetControlVisible(Find("EntryCountryTown"), true);
    static constexpr std::pair<const char*, const char*> kEntries[] = {
        { "EntryTeamName", "StrLadderTeamName" },
        { "EntryRanking", "StrLadderRanking" },
        { "EntryTeamRanking", "StrLadderTeamRanking" },
        { "EntryScore", "StrLadderScore" },
        { "EntryLastPoints", "StrLadderLastPoints" },
        { "EntryWins", "StrLadderWins" },
        { "EntryDraws", "StrLadderDraws" },
        { "EntryLosses", "StrLadderLosses" },
    };
    // The order matters: ServerInfo is tested before GetCtnServerInfo is used.
    const bool isRanked = CurrentGame().IsConnectedToMasterServer && Menus.Network->ServerInfo &&
                          Menus.Network->GetCtnServerInfo().LadderMode != CGameCtnNetServerInfo::ELadderMode::NoLadder;
    // Binding to null releases the entries from the player shown before, in case there is no
    // ranking now.
    for (const auto& [entry, member] : kEntries) BindControlMember(Find(entry), isRanked ? &player : nullptr, member);
    for (const char* name : { "GridLadder", "LabelRanking", "EntryRanking" }) SetControlVisible(Find(name), isRanked);
    // These also need a team name, so a ranked player without a team gets no empty team lines.
    for (const char* name : { "EntryTeamName", "LabelTeamName", "EntryTeamRanking", "LabelTeamRanking" })
        SetControlVisible(Find(name), isRanked && !player.Ladder.LadderTeamName.empty());
}

void CSessionPlayersDialog::DialogPlayerProfile_OnHorn()
{
    // CollectSkinPacks adds only the pack of the horn, because no vehicle is given.
    std::vector<CSystemPackDesc*> packs;
    if (m_Shown) m_Shown->CollectSkinPacks(packs, {});
    // Without a pack, `file` is null and nothing is played.
    CSystemFid* const file = packs.empty() ? nullptr : packs.back()->GetFid();
    if (file && Menus.App) PlayHorn(*Menus.App, *file);
}

// The vehicle.

void CSessionPlayersDialog::ShowVehicle(CGamePlayerInfo& player)
{
    // Done first, so that the preview is empty, and does not show the last player's vehicle, if
    // one of the returns below is taken.
    m_Preview->SetVehicle(nullptr, {});
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    CSystemPackDesc* const skin = player.GetSkinPackForMap(map);
    // Set before the first return, so the label is right even if no vehicle can be shown. Without
    // a skin, nothing follows the prefix.
    SetControlText(Find("LabelSkinName"), u"|HornName|" + (skin ? PathGetFileNameNoExt(skin->Name) : CFastStringInt()));
    if (!map || !Menus.App) return;
    const SGameCtnIdentifier vehicle = map->GetEffectiveVehicle();
    const CMwNodRef<CGameCtnObjectInfo> info = Menus.App->MobilFactory->GetVehicleObjectInfo(vehicle);
    // Each vehicle gets a new game scene, set up on the preview's own 3D scene, so that what the
    // factory creates in it appears there. The member keeps it alive until the next vehicle or the
    // end of Run.
    m_PreviewGameScene = new CGameScene;
    m_PreviewGameScene->Setup(m_Preview->GetScene(), {}, Menus.App->Viewport);
    SGameMobilSkinDesc desc = { .Identifier = vehicle, .Usage = kMobilInPreview };
    if (skin) desc.SkinPacks.push_back(skin);
    const CMwNodRef<CSceneMobil> mobil = Menus.App->MobilFactory->CreateVehicleFromMobilDesc(desc, *m_PreviewGameScene);
    if (!mobil || !info) return;
    CGameCtnMenuProfileScene::SCameraSettings cameraSettings = CGameCtnMenuProfileScene::GetCameraSettings(*info);
    // Replaces a distance that is missing or negative, which would be of no use to the camera.
    if (cameraSettings.CameraDistance <= 0) cameraSettings.CameraDistance = 6;
    m_Preview->SetVehicle(mobil.Get(), cameraSettings);
    // TurnVehicle starts from this location in each frame, so the turns do not add up. It lies
    // lower by a twentieth of the camera's distance, which is 0.3 for a distance of 6.
    m_UnturnedVehicleLocation = mobil->GetLocation();
    m_UnturnedVehicleLocation.Transl.y -= 0.05f * cameraSettings.CameraDistance;
}

float CSessionPlayersDialog::GetTurntableAngle(u32 elapsedMs)
{
    constexpr u32 kPeriod = 20000; // the time for a whole turn, in ms
    // The remainder is taken on whole numbers, before the change to float, so the angle stays
    // exact however long the dialog is open. It lies from 0 to just below a whole turn: 25000 ms
    // leave 5000, a quarter of the period, which gives kPi / 2.
    return 2 * kPi * float(elapsedMs % kPeriod) / kPeriod;
}

void CSessionPlayersDialog::TurnVehicle()
{
    const u32 now = MwGetTime(EMwClock::Computer);
    if (CSceneMobil* const vehicle = m_Preview->GetVehicle()) {
        GmIso4 place;
        // The difference is unsigned, so it is right even if the clock has wrapped round since
        // m_Start.
        place.RotateY(GetTurntableAngle(now - m_Start));
        vehicle->SetLocation(place.MultLeft(m_UnturnedVehicleLocation));
    }
    // Comes after SetLocation, so that the update sees the new location, and runs even if there is
    // no vehicle.
    m_Preview->GetScene()->Update(now, 0);
}
