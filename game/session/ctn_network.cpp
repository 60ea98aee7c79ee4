#include "game/session/ctn_network.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/online_scores.h"
#include "game/application/translated.h"
#include "game/map/catalog/catalog.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge.h"
#include "game/online/ctn_master_server.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/session/downloads/downloads.h"
#include "game/session/game_client.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/messages/time_sync_form.h"
#include "game/session/play/input_relay.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/forms.h"
#include "game/session/rounds/map_content.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/pack_mask.h"
#include "game/session/rounds/questions.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/rounds/seats.h"
#include "game/session/rounds/votes.h"
#include "game/session/tools/kept_settings.h"
#include "game/session/tools/mode_services.h"
#include "game/session/tools/server_methods.h"
#include "game/session/tools/votes.h"
#include "game/session/tuning.h"
#include "game/session/web/web_resources.h"
#include "game/titles/title.h"
#include "game/user_folders.h"
#include "net/http/script.h"
#include "platform/file_times.h"
#include "scene/vehicles/visuals/vehicle_vis.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

MW_CLASS_TABLE(CGameCtnNetwork) = {
    .ClassId = 0x030D2000,
    .Members = {
        VALUE(u32, NextChallengeIndex, .Access = kRead, GET(GetNextChallengeIndex)),
        VALUE(bool, Spectator, .Access = kRead, GET(IsSpectator)),
        ACTION(GetFilesToSubmit),
        FIELD(InGetReplaysMode),
        FIELD(IsInRefereeMode),
        FIELD(ValidationMode),
        ACTION(GetDrovaNetResource_OnCancel),
    },
};

CGameCtnNetwork::CGameCtnNetwork(CGameMasterServer* masterServer, CGameCtnApp* app)
    : CGameNetwork(masterServer, app), InputRelay(new CGameInputRelay(*this)),
      OwnModeServices(new CGameModeServices(*this)), ModeServices(OwnModeServices.get()), Maps(new CGameMapList(*this)),
      MapFile(new CGameMapExchange(*this)), MapNeeds(new CGameMapNeeds(*this)), SeatRequest(new SGameSeatRequest),
      ServerAnswers(new SGameServerAnswers), Kept(new SKeptSettings)
{
}
CGameCtnNetwork::~CGameCtnNetwork()
{
    ModeScript.SetNod(nullptr); // ends the script, whose pages then leave the players' screens
    FailedModeForDebugging.SetNod(nullptr);
    CGameCtnNetwork::ShutdownNetwork();
}

// Starting the network with the application, and shutting it down

// Deletes the files that DrovaCodes have downloaded in earlier runs of the program, because they were only meant for
// those runs. Files that were used in the last hour stay, because another running program may need them.
static void EmptyDrovaCodeFolder(CSystemFids& cache)
{
    constexpr u64 kHour = 3600 * 10'000'000ull;
    CSystemFids& folder = cache.GetOrCreateFolderByPath(u"DrovaCode");
    folder.CreateOnDisk();
    folder.Browse(true);
    for (CSystemFid* const file : folder.CollectFids())
        if (GetFileUseTime(file->GetFullFileName()) < CurrentFileTime() - kHour) DeleteFileAndRemoveFid(*file);
}

constexpr u32 kPlacesInLan = 32; // for players, and as many for spectators, because a local network is fast enough

void CGameCtnNetwork::Initialize()
{
    CGameCtnApp& app = *App;
    GameName = "DrovaSphere";
    if (app.CacheFolder) EmptyDrovaCodeFolder(*app.CacheFolder);
    if (const CSystemFids* const maps = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMapsFolder))
        ToolFilesFolder = maps->GetFullDirName();
    if (app.Config) ApplySystemConfig(*app.Config);
    InitNetwork(app.CacheFolder.Get(), app.Config ? app.Config->FileTransferMaxCacheSize : 0);
    if (MasterServer) {
        Downloads = new CGameDownloads(app, *MasterServer);
        WebResources = new CGameWebResources(Downloads);
        app.Scores->Downloads = Downloads;
    }
    app.NetworkGameServices = this;
    g_PlayerServices.GetVehiclesOfThisAndNextMap = [this] { return MapNeeds->GetVehicles(); };
    g_PlayerServices.SendsSkins = [] { return !CurrentGame().RefusesCustomData; };

    CMwNodRef<CGamePlayerInfo> player = app.Game.LocalPlayer.Get();
    if (!player) player = static_cast<CGamePlayerInfo*>(CreatePlayerInfo().Get());
    player->SetPlayerId(0);
    player->Language = app.Config ? app.Config->Language : CFastString();
    app.Game.LocalPlayer = player.Get();
    SetLocalPlayer(*this, player.Get());
    ResetSession();
    GetCtnServerInfo().SetMaxCounts(kPlacesInLan, kPlacesInLan); // tools can read them before the first server starts
    LoadServerSettings(*this);
}

void CGameCtnNetwork::InitNetwork(CSystemFids* cacheFolder, u64 cacheBytes)
{
    CGameNetwork::InitNetwork(cacheFolder, cacheBytes);
    CacheFolder = cacheFolder;
    GetCtnServerInfo().Maps = Maps.get();
    GetCtnServerInfo().WritesDetails = true;
}

void CGameCtnNetwork::ShutdownNetwork()
{
    if (!FileTransfer) return; // the network was never started, or was shut down before
    if (WebResources) WebResources->CancelRequests();
    if (Downloads) Downloads->CancelAll();
    WebResources = nullptr;
    Downloads = nullptr;
    if (ServerInfo) GetCtnServerInfo().Maps = nullptr;
    if (App && App->NetworkGameServices == this) {
        App->NetworkGameServices = nullptr;
        App->Scores->Downloads = nullptr;
        g_PlayerServices.GetVehiclesOfThisAndNextMap = [] { return std::vector<SGameCtnIdentifier>(); };
        g_PlayerServices.SendsSkins = [] { return true; };
    }
    InputRelay->Stop();
    MapNeeds->Forget();
    MapFile->Forget();
    CGameNetwork::ShutdownNetwork();
}

// Before and after games and rounds

void CGameCtnNetwork::ResetSession()
{
    CGameCtnNetServerInfo& server = GetCtnServerInfo();
    server.UpgradeInfoLevel(EServerInfoUpdate::All);
    if (IsHosting || !IsInNetworkGame) {
        server.ServerVersionBuild = CSystemEngine::kBuildDate;
        server.Description = static_cast<const CGamePlayerInfo&>(*LocalPlayer).ZonePath;
    }
    MapNeeds->Forget();
    *SeatRequest = {};
    SetForcedSpectator(*LocalPlayer, false);
    server.RefreshKind();
}

// On the Internet, the host's upload rate says how many can play.
static u32 GetMostPlayers(const CGameNetwork& session)
{
    return IsPlayingOnInternet(session) ? std::min((session.Settings.UploadRate >> 15) * 2 + 8, 255u) : kPlacesInLan;
}

// Restores the settings of the player's own server, which votes and visits to other servers may have changed. The
// number of places comes from GetMostPlayers, unless the player or a tool has set it.
void CGameCtnNetwork::ResetForMenus()
{
    CGameCtnNetServerInfo& server = GetCtnServerInfo();
    server.Places.Players = 1;
    server.Places.Spectators = 0;
    const u32 most = GetMostPlayers(*this);
    server.CreateTeamProfiles(); // forgets the teams and emblems of the last server
    RestoreSettings(*this);
    const auto choose = [&](const char* method, u32 owners) {
        return Kept->AreMaxCountsConfirmed || IsSetByTools(*this, method) ? owners : most;
    };
    server.SetMaxCounts(choose("SetMaxPlayers", server.NextMaxPlayerCount),
                        choose("SetMaxSpectators", server.NextMaxSpectatorCount));
    server.ModeName.clear();
    server.ModeVersion.clear();
    server.IsFavourite = false;
    server.MapUid = {};
    server.UpgradeInfoLevel(EServerInfoUpdate::Settings);
    // If a match was just closed, its results are still on their way to the master server. They are not recalled.
    OwnModeServices->Ladder.Discard();
    ServerMapOverrides = nullptr; // forgets the mods and the music that the last server has set for its maps
    MapFile->Forget();
    MapNeeds->Forget();
    // hides the pages of the last game, whether it was on another server or on the player's own
    PlayersUI->Pages.Hide();
    IsInRefereeMode = false;
    SetForcedSpectator(*LocalPlayer, false);
    SetWishSpectator(*this, *LocalPlayer, CurrentGame().IsDedicatedServer);

    m_KeptPlayers.clear();
    for (const auto& player : PlayerInfos)
        m_KeptPlayers[player->GetLogin()] = static_cast<CGamePlayerInfo*>(player.Get());
    auto& local = static_cast<CGamePlayerInfo&>(*LocalPlayer);
    // The other players read `PlaysOnInternet`. On the Internet, they only accept the avatars and horns of players who
    // play on the Internet, too.
    local.PlaysOnInternet = IsPlayingOnInternet(*this);
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get())
        local.FillFromProfile(*profile);
    else
        local.Name = server.ServerName.empty() ? WidenLatin1(local.GetLogin()) : server.ServerName;
    server.RefreshKind();
    if (NetMenus) NetMenus->OnServersChanged();
}

const SGameCtnMapOverrides* CGameCtnNetwork::GetMapOverrides() const
{
    return IsHosting ? OwnMapOverrides.get() : ServerMapOverrides.get();
}

const std::vector<CMwNodRef<CSystemPackDesc>>* CGameCtnNetwork::GetFilesOfMapAsGuest() const
{
    return MapNeeds->GetFilesOfMapAsGuest();
}

void CGameCtnNetwork::OnRoundStarted()
{
    m_RoundStart = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    FormerTeams.clear();
}

void CGameCtnNetwork::KeepRaceReplay()
{
    const auto race = NetPlayground ? NetPlayground->GetReplay(false) : nullptr;
    if (race && !(LastRaceReplay && race->IsNothingToSave()))
        LastRaceReplay = race; // the last replay stays if nobody has finished this race and nobody has driven for 5 s
}

void CGameCtnNetwork::OnRoundEnded()
{
    SaveUnsavedSettings(*Kept);
    AutoSaveReplay(*this);
    KeepRaceReplay();
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CGameCtnChallenge* const map = MapFile->Map.Get();
    if (!profile || !profile->GameStats || !map || !map->Identifier.Id.IsAssigned()) return;
    const u32 seconds = (CMwCmdBufferCore::s_Instance->Timer.NowMs - m_RoundStart) / 1000;
    profile->GameStats->Add(
        { map->Identifier, map->MapName, { .Times = { .InNetwork = seconds, .InNetworkScript = seconds } } });
    profile->GameStats->MergeAddedStatsAndRefresh();
    // Saves the profile at once, because the program may end at any time. What a mode keeps for all players is saved,
    // too.
    if (App) App->SaveCurrentProfile();
}

// Messages and events

// Returns whether the loaded title has the environments of the server's maps. If all maps have the same environment,
// the server tells its name.
static bool HasEnvironmentsOf(const CGameCtnNetServerInfo& server)
{
    u64 mask = 0;
    for (const auto& file : CurrentGame().Title->CollectionFids) {
        const CGameCtnChapter* const chapter = CurrentGame().Catalog->FindChapterByCollectionFid(file.Fid.Get());
        const CFastString name = chapter ? GetCollectionName(chapter->CollectionId) : CFastString();
        const u32 pack = PackMaskFromName(name)[0];
        // an environment of the title's own can belong to any pack
        if (pack == 0 || name == server.PackMaskName) return true;
        mask |= pack;
    }
    return (server.PackMask[0] & ~mask) == 0;
}

// Lists leave out a server of the loaded title if the title lacks an environment of the server's maps. A server of
// another title is listed, because that title is loaded when the player joins.
bool CGameCtnNetwork::IsServerInfoReady(const CGameNetServerInfo& serverToList) const
{
    if (!CGameNetwork::IsServerInfoReady(serverToList)) return false;
    const bool isOfTitle = CurrentGame().Title && serverToList.TitleIdName == GetCurrentTitleId();
    return !isOfTitle || HasEnvironmentsOf(static_cast<const CGameCtnNetServerInfo&>(serverToList));
}

void CGameCtnNetwork::OnServerInfoUpdated(CGameNetServerInfo&, bool)
{
    if (NetMenus) NetMenus->OnServersChanged();
}

void CGameCtnNetwork::OnAnswer(const SGameAnswerData& answer)
{
    CGameNetwork::OnAnswer(answer);
    GetCtnServerInfo().ServerVersionBuild = answer.ExeBuild;
}

void CGameCtnNetwork::OnDisconnected(const CFastString& reason)
{
    CGameNetwork::OnDisconnected(reason);
    ServerMapOverrides = nullptr;
}

bool CGameCtnNetwork::OnGameFormReceived(CGameNetForm& form)
{
    const bool isTaken = CGameNetwork::OnGameFormReceived(form);
    if (auto* const vote = NodAs<CGameNetFormCallVote>(&form)) OnServerQuestionForm(*this, *vote);
    if (auto* const ctn = NodAs<CGameCtnNetForm>(&form)) OnCtnForm(*this, *ctn);
    if (const auto* const told = NodAs<CGameNetFormPlayground>(&form); told && told->Kind == told->LadderResults)
        OnLadderResults(*this, *told);
    return isTaken;
}

bool CGameCtnNetwork::AcceptFormFromPeer(const CGameNetForm& form) const
{
    return !form.IsKindOf(ClassIdOf<CGameCtnNetForm>);
}

bool CGameCtnNetwork::ShouldRelayForm(const CGameNetForm& form) const
{
    using enum CGameCtnNetForm::EKind;
    const auto* const told = NodAs<CGameCtnNetForm>(&form);
    if (!told) return true;
    const auto relayed = {
        MapFile, ValidationSeed, MapResources, DecorationChecksum, ForcedMods, ForcedMusic, Vehicles
    };
    return IsServer && !IsHosting && std::ranges::find(relayed, told->Kind) != relayed.end();
}

void CGameCtnNetwork::Tick()
{
    constexpr u32 kQuiet = 10000; // in ms: the next map is prepared when its choice has stayed the same for this long
    CGameNetwork::Tick();
    const CGameCtnNetServerInfo& server = GetCtnServerInfo();
    SVehicleVis::s_AreHornsOff = IsInNetworkGame && (IsServer ? server.DisableHorns : server.AreHornsOffAtHost);
    if (IsInNetworkGame && !IsHosting) SendTimeSync();
    LoadPlayerTagsAndZoneFlags();
    MapNeeds->UpdateDownloads();
    MapFile->AnswerRequests();
    ShowVoteLine();
    if (!IsHosting) return;
    Maps->NotifyListener();
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    if (IsServerStateIn(*this, kNetInPlay) && Maps->NextChosenTime > MapNeeds->LastAnnounceTime &&
        now - Maps->NextChosenTime > kQuiet)
        MapNeeds->AnnounceNeeds(true);
}

void CGameCtnNetwork::OnPlaygroundSyncForm(CGameNetFormPlaygroundSync& form, u8 sender)
{
    InputRelay->Receive(form, sender);
}

void CGameCtnNetwork::SendTimeSync()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    SGameNetMember& local = MemberOf(*this, *LocalPlayer);
    if (!Client->IsServerConnectionEstablished() || HasProgramStalled(core) ||
        core.Timer.NowMs - local.LastTimeSync < g_GameNetTuning.TimeSyncInterval)
        return;
    CGameNetFormTimeSync form;
    Client->Send(form);
    ++local.TimeSyncCount;
    local.LastTimeSync = core.Timer.NowMs;
}

// Votes

void CGameCtnNetwork::CastVote(bool isYes) { CastLocalVote(*this, isYes); }

bool CGameCtnNetwork::RunVotableCommand(const CFastString& name, const std::vector<CFastString>& parameters)
{
    return RunRoundCommand(*this, name, parameters);
}

void CGameCtnNetwork::OnVoteEnded(bool hasPassed)
{
    m_VoteLine.clear();
    if (NetPlayground)
        NetPlayground->ShowVote(
            hasPassed ? u"$0F0" + Translated(u"Vote passed.") : u"$F00" + Translated(u"Vote failed."), true);
}

// Shows the line about the open vote when its text has changed. The text depends on the votes, the time that is left,
// and the player's own seat.
void CGameCtnNetwork::ShowVoteLine()
{
    if (!NetPlayground) return;
    const CFastStringInt line = CallVote.IsOpen ? FormatVoteLine(*this) : CFastStringInt();
    if (std::exchange(m_VoteLine, line) != line) NetPlayground->ShowVote(line, false);
}

// Functions that tools and the application call

u32 CGameCtnNetwork::GetNextChallengeIndex() const { return Maps->GetNextIndex(); }
bool CGameCtnNetwork::IsSpectator() const { return !LocalPlayer || LocalPlayer->WishSpectator; }
void CGameCtnNetwork::GetDrovaNetResource_OnCancel()
{
    if (WebResources) WebResources->CancelRequests();
}
bool CGameCtnNetwork::TryToFillPlaylist()
{
    Maps->UseAllUnlessChosen();
    return !Maps->Get().empty();
}

CMwRoutineOf<SGameServerScriptSettings> CGameCtnNetwork::GetScriptSettings() { return AskForScriptSettings(this); }

const CGameAvatar* CGameCtnNetwork::FindAvatarOfPlayer(const CFastString& login) const
{
    const CGameNetPlayerInfo* const player = FindPlayerInfoByLogin(*this, login);
    return player ? player->Avatar.Get() : nullptr;
}

CGameCtnNetwork* GetSession(const CGameApp& app) { return dynamic_cast<CGameCtnNetwork*>(app.Network.Nod()); }

CMwNodRef<CGameDownloads> GetDownloads(const CGameApp& app)
{
    const CGameCtnNetwork* const session = GetSession(app);
    return session ? session->Downloads : nullptr;
}
