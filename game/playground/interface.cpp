#include "game/playground/interface.h"

#include "audio/port.h"
#include "control/style/style_sheet.h"
#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/menu_sounds.h"
#include "game/application/page_host.h"
#include "game/hud/control_messages.h"
#include "game/hud/control_scores.h"
#include "game/hud/name_labels.h"
#include "game/hud/ui_config_mgr.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/menu_pages/platform/player_profile.h"
#include "game/mobils/skinned_mobils.h"
#include "game/play_actions.h"
#include "game/players/terminal.h"
#include "game/playground/chat.h"
#include "game/playground/films.h"
#include "game/playground/interface_script_handler.h"
#include "game/playground/player_pages.h"
#include "game/playground/playground.h"
#include "game/playground/podium.h"
#include "game/playground/terminals.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/vehicle_acoustics.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "hms/view/viewport.h"
#include "input/port.h"
#include "plug/font/font.h"
#include "plug/sound/audio_balance.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle.h"

#include <algorithm>
#include <array>

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundInterface) = {
    .ClassId = 0x030E2000,
    .Members = {
        FIELD(InterfaceRoot, .Access = kRead),
        NODE(Hud3d, CGameHud3d, .Access = kRead),
        FIELD(Challenge, .Access = kRead),
        NODE(Podium, CGamePodium, .Access = kRead),
        VALUE(CFastStringInt, ChatEntry, GET(GetEmptyChatEntry), SET(EnterChatLine)),
        ACTION(ChatNextPage),
        ACTION(ChatPreviousPage),
        ACTION(ChatFoldUnfold),
        FIELD(UIConfigs, .Access = kRead),
        FIELD(DrovalinkPage, .Access = kRead),
        FIELD(DrovalinkScriptHandler, .Access = kRead),
    },
};
// clang-format on

static constexpr const char* kPageFrame = "FrameDrovalinkPageContainer"; // holds the pages of the mode

CGamePlaygroundInterface::CGamePlaygroundInterface(CGamePlayground& playground) : m_Playground(&playground)
{
    CGameCtnApp& app = *playground.App;
    Challenge = app.GetChallenge();
    if (app.Network) UIConfigs.emplace_back(&app.Network->UIConfigMgr->GetLocalPlayerConfig());
    UpdateSoundBalance();
    Attach(app);
}

CGamePlaygroundInterface::~CGamePlaygroundInterface() { Clear(); }

// Returns the first of these screens that can be loaded: that of networked games, which has a chat, the one that the
// vehicle of the map brings, and the usual one. The screen of a vehicle is only taken if it has a place for the pages
// of the mode, because a player without these pages may not know what to do.
static CMwNodRef<CScene2d> LoadScreen(const CGameCtnApp& app)
{
    const bool isOnline = app.Network && app.Network->IsInNetworkGame;
    const auto vehicle = app.MobilFactory->GetVehicleOfMap(app.GetChallenge());
    for (FidNodRef<CScene2d>* const file :
         { isOnline ? &app.Resources->RaceNetInterfaceFid : nullptr, vehicle ? &vehicle->RaceInterfaceFid : nullptr,
           &app.Resources->RaceInterfaceFid }) {
        CScene2d* const scene = file ? file->GetOrLoad() : nullptr;
        auto* const root = NodAs<CControlContainer>(scene ? scene->GetInterfaceRoot() : nullptr);
        const bool isOfVehicle = vehicle && file == &vehicle->RaceInterfaceFid;
        if (root && (!isOfVehicle || FindControlByName(root, kPageFrame))) return scene;
    }
    return {};
}

// Loads the screen of the interface, which Begin shows. Without a viewport there is none, but notices still have their
// sounds.
void CGamePlaygroundInterface::Attach(CGameCtnApp& app)
{
    constexpr u32 kPriority = 4;
    if (!app.Viewport || !app.Resources) return;
    CGameResources& resources = *app.Resources;
    if (app.GameScene && app.GameScene->GetScene() && app.GameCamera) {
        Hud3d = new CNameLabels(*app.GameScene, *app.GameCamera, resources.InterfaceFont.Get());
        app.GameScene->Hud3d = Hud3d.Get();
    }
    m_Scene = LoadScreen(app);
    if (!m_Scene) return;
    InterfaceRoot = static_cast<CControlContainer*>(m_Scene->GetInterfaceRoot());
    app.Viewport->AddOverlayZone(*m_Scene->GetZone(), kPriority);
    m_Messages = FindNamed<CGamePlaygroundControlMessages>(InterfaceRoot.Get(), "FrameMessages");
    RefreshControl(m_Messages.Get());
    FindScores();

    DrovalinkScriptHandler = new CGameScriptHandlerPlaygroundInterface(*m_Playground);
    DrovalinkPage = FindNamed<CControlFrame>(InterfaceRoot.Get(), kPageFrame);
    CControlBase* const styles = FindControlByName(InterfaceRoot.Get(), "FrameStyleSheet");
    SGameDrovalinkPageParams params;
    params.StyleSheet = styles ? styles->GetStyleSheet() : nullptr;
    params.Host = app.PageHost.get();
    if (params.Host) params.Host->InGameHandler = DrovalinkScriptHandler.Get();
    params.PlaygroundInterface = this;
    params.InputPort = app.InputPort;
    params.ScriptHandler = DrovalinkScriptHandler;
    params.IsFromPrivateHost = app.Network && IsServerInLocalNetwork(*app.Network);
    params.IsFromThisMachine = app.Network && app.Network->IsHosting;
    params.Budget = app.Network ? app.Network->PlayersUI->PageBudget : std::make_shared<CPageBudget>();
    params.IsFromRemoteServer = app.Network && app.Network->IsInNetworkGame && !app.Network->IsHosting;
    params.ActionCallback = { *this, &CGamePlaygroundInterface::OnPageAction };
    params.UseXmlPos = params.IsOldTableUncentred = true;
    params.HttpContext = kPageInGame;
    m_Pages = std::make_unique<CPlayerPages>(std::move(params), DrovalinkPage.Get());
    if (app.Network) m_Chat = std::make_unique<CPlaygroundChat>(*this, *m_Playground, *app.Network, *InterfaceRoot);
    UpdateVisibility();
}

void CGamePlaygroundInterface::Clear()
{
    m_Chat = nullptr;
    if (m_Pages) ClearPages();
    m_Pages = nullptr;
    m_Balance = nullptr;
    Hud3d = nullptr;
    UIConfigs.clear();
    if (m_Messages) m_Messages->Clean();
    ReleaseScores();
    DrovalinkScriptHandler = {};
    const CMwNodRef<CScene2d> scene = std::exchange(m_Scene, {});
    CGameCtnApp* const app = GetApp();
    if (scene && app && app->Viewport) app->Viewport->RemoveOverlayZone(*scene->GetZone());
    if (app && app->GameScene) app->GameScene->SetTeamEmblems({}); // an editor may go on with this scene
    InterfaceRoot = nullptr;
}

CGameCtnApp* CGamePlaygroundInterface::GetApp() const { return m_Playground ? m_Playground->App : nullptr; }

CGamePlaygroundUIConfig* CGamePlaygroundInterface::GetUIConfig(size_t seat) const
{
    return seat < UIConfigs.size() ? UIConfigs[seat].Get() : nullptr;
}

// Beginning and end of a game, and what the player sees and hears in between.

void CGamePlaygroundInterface::Begin()
{
    m_IsGameRunning = true;
    if (m_Messages) m_Messages->Clear();
    if (Challenge && Challenge->ChallengeParameters) ShowMessage(FromUtf8(Challenge->ChallengeParameters->Tip));
    HideMusicLines();
    ShowVoteLine({});
    if (m_Chat) m_Chat->Begin();
    UpdateVisibility();
}

void CGamePlaygroundInterface::End()
{
    m_IsGameRunning = false;
    if (m_Pages) ClearPages();
    UpdateVisibility();
}

void CGamePlaygroundInterface::StepDisplayMode() { m_Display = EDisplay((m_Display + 1) % kDisplayCount); }
void CGamePlaygroundInterface::ToggleNames() { CNameLabels::s_AreHidden = !CNameLabels::s_AreHidden; }

void CGamePlaygroundInterface::UpdateVisibility()
{
    if (m_Scene) m_Scene->SetVisible(m_IsGameRunning && m_Display == kShown);
    constexpr u32 kNoNames = 1 << SGameUIValues::OverlayHideOpponentsInfo | 1 << SGameUIValues::OverlayHideAll;
    const bool areHidden = GetUIConfig() && (GetUIConfig()->GetValues().Flags & kNoNames); // the mode hides the names
    if (Hud3d) Hud3d->Settings.Players = !CNameLabels::s_AreHidden && m_Display != kHidden && !areHidden;
}

// Gives the UI of the second and further players at this machine the values that the game mode sets for them. The first
// player's UI needs no copy, because it is the LocalPlayerConfig of the session.
void CGamePlaygroundInterface::UpdateOtherSeatUIs()
{
    const CGameCtnApp* const app = GetApp();
    if (!app || UIConfigs.empty()) return;
    const auto& players = app->Flow->SplitScreen.Players;
    for (size_t seat = 1; seat < players.size(); ++seat) {
        if (seat == UIConfigs.size())
            UIConfigs.emplace_back(new CGamePlaygroundUIConfig(nullptr, CGamePlaygroundUIConfig::kAll, {}));
        app->Network->UIConfigMgr->CopyShownValues(players[seat].User->GetPlayerId(), *UIConfigs[seat]);
    }
}

// Returns when the game mode wants the name of an ally or of an opponent to be shown.
static EHud3dVisibility GetNameVisibility(const CGamePlaygroundUIConfig* ofMode, bool isAlly)
{
    using enum EHud3dVisibility;
    // One for each ELabelsVisibility. `Never` shows names as usual, because it also comes from modes that set nothing.
    // Modes that want no names set OverlayHideOpponentsInfo.
    constexpr std::array kVisibilities{ OnScreen, OnScreen, Pinned, OnScreen, InSight, AimedAt };
    if (!ofMode) return OnScreen;
    const SGameUIValues& values = ofMode->GetValues();
    return kVisibilities[u32(isAlly ? values.AlliesLabelsVisibility : values.EnemiesLabelsVisibility)];
}

// Names only the players at other machines, because those at this machine know where they are. The local player has
// chosen the colours behind the names of allies and of opponents.
void CGamePlaygroundInterface::UpdateNameLabels()
{
    if (!Hud3d) return;
    auto& names = static_cast<CNameLabels&>(*Hud3d).NamedPlayers;
    names.clear();
    const CGamePlayerInfo* const own = m_Playground->GetTeams() ? m_Playground->GetLocalPlayerInfo() : nullptr;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    for (const auto& player : m_Playground->Players) {
        const CGamePlayerInfo* const user = player->GetUser();
        if (!user || user->PlayerType != CGameNetPlayerInfo::EPlayerType::Net) continue;
        const bool isAlly = own && user->PlaygroundTeamRequested == own->PlaygroundTeamRequested;
        GmColor color{ 1, 1, 1 };
        if (profile) {
            const auto& chosen = isAlly ? profile->GetGameSettings().Allies : profile->GetGameSettings().Opponents;
            if (chosen.IsCustom) color.SetRgbFromHsv({ chosen.Hue, 1, 1 });
        }
        names.push_back({ player.Get(), color, GetNameVisibility(GetUIConfig(), isAlly) });
    }
    // In a crowd, the names of distant cars would hide the road. Only a mode that pins names wants them from far away.
    const auto isPinned = [](const auto& name) { return name.Visibility == EHud3dVisibility::Pinned; };
    Hud3d->Settings.DistMax = std::ranges::any_of(names, isPinned) ? SHud3dSettings().DistMax : 100;
}

void CGamePlaygroundInterface::Update()
{
    const CMwNodRef<CGamePlaygroundUIConfig> config = GetUIConfig();
    const u32 now = MwGetTime(EMwClock::Computer);
    UpdateVisibility();
    UpdateOtherSeatUIs();
    UpdateNameLabels();
    ShowQueuedNotices();
    UpdateSoundBalance();
    if (GetApp()) m_Emblems.Update(*GetApp());
    if (config) ReportSeenSequence(config->GetValues());
    if (!m_Scene || !config) return;
    const SGameUIValues& ui = config->GetValues();
    SetControlVisible(m_Messages.Get(),
                      !ui.Has(SGameUIValues::OverlayHideNotices) && !ui.Has(SGameUIValues::OverlayHideAll));
    if (m_Messages) m_Messages->Update(now);
    UpdateScores(*config);
    UpdatePlayerGrid(ui);
    UpdatePodium(ui);
    if (m_Chat) m_Chat->Update(now, ui.Has(SGameUIValues::OverlayHideChat) || ui.Has(SGameUIValues::OverlayHideAll));
    const auto layers = config->GetLayers(); // a copy, because scripts of pages may change the layers
    const bool hasScores = m_AreScoresShown || (m_IsAltMenuShown && !ui.Has(SGameUIValues::AltMenuNoCustomScores));
    m_Pages->Show(layers, { hasScores, m_IsAltMenuShown }, FindSentPages());
}

// All players who have a mobil when the podium begins will celebrate. When a map begins, the sequence may still be the
// podium of the last map, because the mode only goes on once all players are there. This podium is not shown again.
void CGamePlaygroundInterface::UpdatePodium(const SGameUIValues& ui)
{
    if (ui.UISequence != EUISequence::Podium) {
        if (Podium) m_Playground->GetFilms()->StopPodium();
        Podium = nullptr;
        m_IsPodiumOfLastMap = false;
        return;
    }
    if (m_IsPodiumOfLastMap) return;
    if (!Podium) {
        Podium = new CGamePodium(GetApp());
        Podium->PodiumCamera = GetApp()->GameCamera ? GetApp()->GameCamera->SceneCamera : nullptr;
        for (const auto& player : m_Playground->Players)
            if (player->Mobil && player->Mobil->SceneMobil)
                Podium->CelebratingMobils.push_back(player->Mobil->SceneMobil);
        m_Playground->GetFilms()->PlayPodium();
    }
    Podium->Update(MwGetTime(EMwClock::Game));
}

// Tells the mode that the player has seen the present UISequence, such as the intro or the podium, because the mode may
// wait for that. A podium that is shown counts as seen when it is over. All other sequences are up to the pages of the
// mode, and count as seen at once.
void CGamePlaygroundInterface::ReportSeenSequence(const SGameUIValues& ui) const
{
    CGamePlayerInfo* const player = m_Playground->GetLocalPlayerInfo();
    const bool isShown = m_Scene && ui.UISequence == EUISequence::Podium && !m_IsPodiumOfLastMap;
    const bool isOver = Podium && Podium->IsOver() && m_Playground->GetFilms()->IsPodiumOver();
    if (!player || player->PlaygroundAux == u32(ui.UISequence) || (isShown && !isOver)) return;
    player->PlaygroundAux = u32(ui.UISequence);
    player->MarkChanged();
}

// Applies the audio balances of the map's decoration, which say how loud each group of sounds is. One balance holds for
// the whole game. Other balances are blended over it: on the podium and, if there is a single screen, in crashes and
// jumps, below the ground, and in the views of the free camera and the spectator camera.
void CGamePlaygroundInterface::UpdateSoundBalance()
{
    const CGameCtnApp* const app = GetApp();
    const CGameCtnDecoration* const decoration = Challenge ? Challenge->Decoration.Get() : nullptr;
    if (!app || !app->AudioPort || !decoration || !decoration->DecoAudio) return;
    CAudioPort& port = *app->AudioPort;
    const CGameCtnDecorationAudio& audio = *decoration->DecoAudio;
    if (!m_Balance && audio.AudioBalance_PlaygroundAvgPlayers)
        m_Balance = std::make_unique<CScopedAudioBalance>(&port, audio.AudioBalance_PlaygroundAvgPlayers.Get());

    if (Podium) port.TriggerBalance(audio.AudioBalance_Podium.Get());
    const auto& terminals = m_Playground->GameTerminals;
    if (terminals.size() != 1) return;
    const CGamePlayer* const followed = m_Playground->GetTarget(*terminals[0]).ShownPlayer;
    const CGameMobil* const mobil = followed ? followed->Mobil.Get() : nullptr;
    if (const SVehicleVis* const car = mobil ? CSceneVehicle::FindVis(mobil->SceneMobil.Get()) : nullptr) {
        if (car->CurState.IsHeavyCrash) port.TriggerBalance(audio.AudioBalance_SK_EvtCrash.Get());
        if (car->CurState.IsAirborne) port.TriggerBalance(audio.AudioBalance_SK_EvtFlying.Get());
    }
    if (!terminals[0]->GameCamera || !terminals[0]->CameraSet || !Challenge->Grid) return;
    constexpr float kBelow = 0.99f;
    const GmVec3 eye = terminals[0]->GameCamera->SceneCamera->GetLocation().Transl;
    if (audio.AudioBalance_Overlay_Underground && EstimateUndergroundRatio(*Challenge->Grid, eye) >= kBelow)
        port.TriggerBalance(audio.AudioBalance_Overlay_Underground.Get());
    const CGameControlCamera* const camera = terminals[0]->CameraSet->GetCurrentCam();
    if (camera && (camera->Id == kCameraFree || camera->Id == kCameraSpectator))
        port.TriggerBalance(audio.AudioBalance_Overlay_Far.Get());
}

// Handling keys.

bool CGamePlaygroundInterface::IsTyping() const { return InterfaceRoot && InterfaceRoot->HasCapturedFocus(); }

bool CGamePlaygroundInterface::OnInputEvent(const SInputValue& event)
{
    const CMwNodRef<CControlContainer> root = InterfaceRoot.Get();
    if (!root) return false;
    const bool wasTyping = IsTyping();
    const bool isKey = event.Input >= std::begin(g_Inputs) && event.Input < std::end(g_Inputs);
    const bool isTaken = isKey && root->HandleActionOrUrlLink(event);
    if (!wasTyping && m_Chat && m_Chat->OnInputEvent(event)) return true;
    if (m_Scores && m_Scores->GetIsVisible() && event.Value != 0) {
        if (event.Input == GetCommonPlayAction("Prev score page")) return m_Scores->PrevPage(), true;
        if (event.Input == GetCommonPlayAction("Next score page")) return m_Scores->NextPage(), true;
    }
    if (m_Pages) m_Pages->OnInputEvent(event, FindSentPages());
    return isTaken || wasTyping;
}

bool CGamePlaygroundInterface::PressActionKey(s32 actionKey)
{
    return m_Pages && m_Pages->PressActionKey(actionKey, FindSentPages());
}

// Functions that the controls of the chat call.

void CGamePlaygroundInterface::EnterChatLine(const CFastStringInt& text)
{
    if (m_Chat) m_Chat->SubmitLine(text);
}
void CGamePlaygroundInterface::ChatNextPage()
{
    if (m_Chat) m_Chat->NextPage();
}
void CGamePlaygroundInterface::ChatPreviousPage()
{
    if (m_Chat) m_Chat->PreviousPage();
}
void CGamePlaygroundInterface::ChatFoldUnfold()
{
    if (m_Chat) m_Chat->FoldUnfold();
}

// Pages: those of the mode, and those that the server's tools send.

CGameShownPages* CGamePlaygroundInterface::FindSentPages() const
{
    const CGameCtnApp* const app = GetApp();
    return app && app->Network ? &app->Network->PlayersUI->Pages : nullptr;
}

void CGamePlaygroundInterface::ClearPages()
{
    m_Pages->Show({}, {});
    if (CGameShownPages* const sent = FindSentPages())
        for (const auto& page : sent->Get()) page->Shown = page->Former = {};
}

void CGamePlaygroundInterface::OnPageAction(const SDrovalinkAction& answerForServer)
{
    if (CGameShownPages* const sent = FindSentPages()) sent->Answer(answerForServer);
}

// What the player is told: messages, the music's name, votes and notices.

void CGamePlaygroundInterface::ShowMessage(const CFastStringInt& text, CGamePlayerInfo* player, u32 avatarVariant)
{
    if (m_Messages && !text.empty()) m_Messages->AddMessage(MwGetTime(EMwClock::Computer), text, player, avatarVariant);
}

static void ShowMusicFrames(CControlContainer* root, bool isShown)
{
    for (const char* name : { "FramePackDescInfo", "FrameMusicInfo" })
        SetControlVisible(FindControlByName(root, name), isShown);
}

void CGamePlaygroundInterface::ShowMusicLines(const std::array<CFastStringInt, 3>& lines)
{
    constexpr const char* kLabels[] = { "EntryMusicName", "EntryMusicAuthorName", "EntryMusicComment" };
    for (u32 i = 0; i < lines.size(); ++i) SetControlText(FindControlByName(InterfaceRoot.Get(), kLabels[i]), lines[i]);
    ShowMusicFrames(InterfaceRoot.Get(), true);
}

void CGamePlaygroundInterface::HideMusicLines() { ShowMusicFrames(InterfaceRoot.Get(), false); }

void CGamePlaygroundInterface::ShowVoteLine(const CFastStringInt& text)
{
    CControlBase* const label = FindControlByName(InterfaceRoot.Get(), "CallVoteLabel");
    SetControlText(label, text);
    SetControlVisible(label, !text.empty());
}

void CGamePlaygroundInterface::ShowQueuedNotices()
{
    CGameNetwork* const network = GetApp() ? GetApp()->Network.Get() : nullptr;
    if (!network) return;
    // In ms: how long notices stay on the screen by default. Notices that have waited for longer, such as while the map
    // was loading, are not shown any more.
    constexpr u32 kLongest = 5000;
    const u32 now = MwGetTime(EMwClock::Computer);
    for (const SGameUINotice& notice : std::exchange(network->UIConfigMgr->Notices, {}))
        if (now - notice.QueueTime <= kLongest) ShowNotice(notice);
}

static bool IsFiltered(const SGameUIValues& ui, ENoticeLevel level, bool isMe)
{
    using enum ENoticeLevel;
    const auto hides = [&](SGameUIValues::EFlag always, SGameUIValues::EFlag ofOthers) {
        return ui.Has(always) || (!isMe && ui.Has(ofOthers));
    };
    switch (level) {
    case PlayerInfo:
        return hides(SGameUIValues::NoticesFilter_HidePlayerInfo, SGameUIValues::NoticesFilter_HidePlayerInfoIfNotMe);
    case PlayerWarning:
        return hides(SGameUIValues::NoticesFilter_HidePlayerWarning,
                     SGameUIValues::NoticesFilter_HidePlayerWarningIfNotMe);
    case MapInfo:
        return ui.Has(SGameUIValues::NoticesFilter_HideMapInfo);
    case MapWarning:
        return ui.Has(SGameUIValues::NoticesFilter_HideMapWarning);
    case MatchInfo:
        return ui.Has(SGameUIValues::NoticesFilter_HideMatchInfo);
    case MatchWarning:
        return ui.Has(SGameUIValues::NoticesFilter_HideMatchWarning);
    default:
        return false;
    }
}

void CGamePlaygroundInterface::ShowNotice(const SGameUINotice& notice)
{
    constexpr u32 kUsualSound = 12;
    const CGameCtnApp* const app = GetApp();
    const CGamePlaygroundUIConfig* const config = GetUIConfig();
    if (!app) return;
    CGameNetPlayerInfo* const player =
        app->Network ? FindPlayerInfoByLogin(*app->Network, notice.AvatarLogin) : nullptr;
    const bool isHere = player && player->PlayerType != CGameNetPlayerInfo::EPlayerType::Net;
    if (config && IsFiltered(config->GetValues(), notice.Level, isHere)) return;

    u32 sound = u32(notice.Sound), variant = notice.SoundVariant;
    if (notice.Sound == EUISound::Default || notice.Sound > EUISound::Last) {
        sound = kUsualSound;
        variant = notice.Level <= ENoticeLevel::MatchWarning ? u32(notice.Level) : 0;
    }
    if (app->AudioPort && sound < NoticeSounds.size())
        app->AudioPort->PlayOneShotVariant(NoticeSounds[sound].Get(), variant, EAudioBalanceGroup::GameUI,
                                           CAudioSound::kNoGroup);
    // A label does not show a first word between bars, as in "|menu|Play", because it is a remark to translators. If
    // the text itself begins with a bar, it gets an empty remark, so that the whole text is shown.
    const CFastStringInt text = (notice.Text.starts_with(u'|') ? u"||" : u"") + notice.Text;
    ShowMessage(text, NodAs<CGamePlayerInfo>(player), u32(notice.AvatarVariant));
}

// Clicks on players in the lists of pages.

void CGamePlaygroundInterface::OnPlayerSelected(CGamePlayerInfo& player)
{
    CGameCtnMenus* const menus = GetApp() ? GetApp()->Menus.Get() : nullptr;
    if (menus) menus->Part<CSessionPlayersDialog>().SetFirstShownPlayer(player);
}

void CGamePlaygroundInterface::Watch(CGamePlayerInfo& player)
{
    if (!m_Playground || m_Playground->GameTerminals.empty() || !player.PlayerLink) return;
    using enum ESpectatorCameraType;
    const bool seesHim = m_Playground->GameTerminals[0]->SpectatorCameraType != Free;
    m_Playground->SetFirstTerminalTarget(player.PlayerLink.Get(), seesHim ? std::nullopt : std::optional(Follow));
}
