#include "game/session/rounds/prepare.h"

#include "core/log.h"
#include "core/text/format.h"
#include "core/text/user_text.h"
#include "game/application/content/catalog.h"
#include "game/application/ctn_app.h"
#include "game/application/input_routing.h"
#include "game/application/maps/checks.h"
#include "game/application/maps/load.h"
#include "game/application/maps/running_map.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/players/player_info.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/downloads.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/map_content.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/sending.h"
#include "game/session/server_log.h"
#include "game/session/tuning.h"
#include "game/session/wait.h"
#include "system/crypto/digest.h"
#include "system/packs/author_files.h"

#include <algorithm>

static void LogOfServer(CGameCtnNetwork& session, const CFastStringInt& text)
{
    if (CurrentGame().IsDedicatedServer) Log(ToUtf8(text));
    LogServerLine(session, {}, ToUtf8(text));
}

// Returns why the map cannot be played here. Empty if it can.
static CFastStringInt CheckRoundMap(const CGameCtnNetwork& session, const CGameCtnChallenge& map, CMwId uid)
{
    if (map.Identifier.Id.IsAssigned() && map.Identifier.Id.GetText() != uid.GetText()) return u"File corrupted?";
    return session.App ? CheckChallengeContent(*session.App, map) : CFastStringInt();
}

static CFastStringInt TellMapFailed(const CFastStringInt& reason)
{
    return Translated(u"Could not load map!") + u'\n' + Translated(reason);
}

// Functions for the host.

static CFastStringInt LoadMapToHost(CGameCtnNetwork& session, CGameCtnChallengeInfo& info)
{
    const CMwId uid = info.MapIdent.Id;
    const u32 most = std::min(g_GameNetTuning.MaxMapSize, CGameCtnNetForm::kMaxMapFile);
    const CFastStringInt& name = info.GetFid() ? info.GetFid()->FileName : info.Name;
    LogOfServer(session, FormatArgs(u"Loading map %1 (%2)...", { name, WidenLatin1(uid.GetText()) }));
    // The host's guests soon get a list of the files that the models need, so it must not come from old models.
    if (session.App) ReleaseModelsIfChangedOnDisk(*session.App);
    SGameMapFile file = ReadMapFile(info.GetFid(), most);
    CFastStringInt error = file.Map ? CheckRoundMap(session, *file.Map, uid) : file.Error;
    if (error.empty() && session.App && !file.Map->TryLoadScene(GetMapOverrides(*session.App)))
        error = u"Its mood is missing or damaged.";
    // The map may have been changed since it was put on the list, and not validated again.
    if (error.empty() && info.Kind == EMapKind::InProgress) error = u"It is not validated.";
    if (error.empty()) {
        file.Map->MapInfo = &info;
        session.MapFile->Take(std::move(file), uid);
        session.MapFile->FileOnHost = info.GetFid();
    }
    LogOfServer(session, error.empty() ? CFastStringInt(u"...Load succeeds") : u"...ERROR: Load failed: " + error);
    return error;
}

static void AnnounceMap(CGameCtnNetwork& session)
{
    CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    server.MapUid = session.MapFile->Uid;
    server.MapCheck = session.MapFile->Check;
    server.MapChecksum = session.MapFile->Checksum;
    server.ValidationSeed = 0;
    if (server.UsesChangingValidationSeed)
        RandomBytes({ reinterpret_cast<u8*>(&server.ValidationSeed), sizeof server.ValidationSeed });
    // PlaygroundRoundNum gets this value when the round begins
    server.PlaygroundRoundNumToPlay = server.PlaygroundRoundNum + 1;
    session.MapNeeds->AnnounceNeeds(false);
    session.IsRoundRunning = true;
    server.UpgradeInfoLevel(EServerInfoUpdate::State);
    SendServerInfo(session);
}

// Loads the former map again if none of the server's maps can be loaded, so that the game goes on. The next map may be
// only half copied into its folder at the moment. Returns false if there is no former map, or it cannot be read.
static bool GoOnWithFormerMap(CGameCtnNetwork& session)
{
    CGameMapExchange& former = *session.MapFile;
    if (!former.FileOnHost) return false;
    const CAuthorFiles files = UseFilesOfMapAuthor(*former.FileOnHost);
    SGameMapFile file = ReadMapFile(std::vector(former.Bytes));
    if (!file.Map) return false;
    LogOfServer(session, FormatArgs(u"The server goes on with map %1.", { file.Map->MapName }));
    file.Map->MapInfo = MapInfoCache().FindByFid(former.FileOnHost.Get());
    former.Take(std::move(file), former.Uid);
    return true;
}

CMwRoutineOf<bool> HostNextMap(CGameCtnNetwork& session)
{
    // ms that the host waits after announcing the map, so that the players can begin to load it
    constexpr u32 kHeadStart = 1000;
    CFastStringInt error;
    for (size_t failures = 0; failures < std::max<size_t>(session.Maps->Get().size(), 1); ++failures) {
        if (failures != 0) co_await NextFrame();
        const CMwNodRef<CGameCtnChallengeInfo> map = session.Maps->TakeNext();
        session.RoundMustEnd = false; // a request to end the last round must not end the next one, too
        if (!map) {
            session.ErrorText = Translated(u"No maps in the playlist match the server settings.");
            LogOfServer(session, u"...ERROR: No maps in the playlist match the server settings.");
            co_return false;
        }
        error = LoadMapToHost(session, *map);
        if (error.empty()) break;
        CFastStringInt line = FormatArgs(u"$<%1$>: %2", { map->Name, TellMapFailed(error) });
        MakeOneLine(line);
        session.PlayersUI->ShowServerChat(line);
    }
    if (!error.empty() && !GoOnWithFormerMap(session)) {
        session.ErrorText = TellMapFailed(error);
        co_return false;
    }
    co_await session.MapNeeds->ComputeChecksums();
    if (!IsPlaying(session)) co_return false;
    AnnounceMap(session);
    co_await WaitUntil([] { return false; }, kHeadStart);
    co_return IsPlaying(session);
}

// Players who do not host: how they get the map

// Returns whether `bytes` are the map file of the server. The name of the file does not matter.
static bool IsFileOfServer(const CGameCtnNetwork& session, std::span<const u8> bytes, CMwId uid)
{
    return ComputeMapCheck(bytes, uid.GetText()) == session.GetCtnServerInfo().MapCheck;
}

static std::vector<u8> FindMapHere(const CGameCtnNetwork& session, CMwId uid)
{
    const CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(uid);
    const CSystemPackDesc* const pack =
        session.PackManager ? session.PackManager->FindPackDescByChecksum(session.GetCtnServerInfo().MapChecksum)
                            : nullptr;
    for (CSystemFid* const file : { info ? info->GetFid() : nullptr, pack ? pack->GetFid() : nullptr }) {
        const bool isPossible = file && file->GetSize() <= CGameCtnNetForm::kMaxMapFile;
        std::vector<u8> bytes = isPossible ? ReadContent(*file) : std::vector<u8>();
        if (IsFileOfServer(session, bytes, uid)) return bytes;
    }
    return {};
}

// Waits until the server has sent the map, has refused to, or has gone on to another map. Returns false if the player
// has given up, or the connection is lost.
static CMwRoutineOf<bool> AskForMap(CGameCtnNetwork& session, CMwId uid)
{
    struct SAsking {
        ~SAsking() { Exchange.EndRequest(); }
        CGameMapExchange& Exchange;
    } const asking{ *session.MapFile };
    asking.Exchange.Request(uid);
    co_return co_await WaitForServer(session, [&] {
        return asking.Exchange.Answer != CGameMapExchange::EAnswer::None || session.GetCtnServerInfo().MapUid != uid;
    });
}

CMwRoutineOf<bool> FetchMapOfServer(CGameCtnNetwork& session)
{
    // in ms: how long to wait for the uid of the server's next map if the present one cannot be played
    constexpr u32 kNameDelay = 1000;
    const CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    const auto fail = [&](const CFastStringInt& reason) { return session.ErrorText = TellMapFailed(reason), false; };
    for (;;) {
        if (!co_await WaitForServer(session, [&] { return server.MapUid.IsAssigned(); })) co_return false;
        const CMwId uid = server.MapUid;
        std::vector<u8> bytes = FindMapHere(session, uid);
        const bool isHere = !bytes.empty();
        if (!isHere) {
            if (!co_await AskForMap(session, uid)) co_return false;
            if (server.MapUid != uid) continue; // the server has gone on to another map
            bytes = std::move(session.MapFile->Received);
            // IsFileOfServer also fails if the server has refused to send the map.
            if (!IsFileOfServer(session, bytes, uid)) co_return fail(u"File corrupted?");
        }
        if (!co_await session.MapNeeds->FetchItems() || !IsPlaying(session)) co_return false;
        if (server.MapUid != uid) continue;
        SGameMapFile file = session.MapNeeds->ReadMap(std::move(bytes));
        if (!file.Map) co_return fail(file.Error);
        const CFastStringInt error = CheckRoundMap(session, *file.Map, uid);
        if (!error.empty()) {
            // The check may have failed because the server is going on to another map. It announces the files of that
            // map before the map's uid, so those of the present map may not have been fetched.
            if (co_await WaitUntil([&] { return server.MapUid != uid; }, kNameDelay)) continue;
            // `error` would tell the player to look for blocks that perhaps only the host has.
            const CFastStringInt missing = session.MapNeeds->ExplainMissingItems();
            co_return fail(missing.empty() ? error : missing);
        }
        session.MapFile->Take(std::move(file), uid);
        if (!isHere) session.MapFile->SaveInCache();
        session.ErrorText.clear();
        co_return true;
    }
}

// The steps of the main loop

// Fetches the master server's lists of banned content, so that its signatures for this content no longer count. If a
// list cannot be fetched, the game goes on without it, and asks for it again before the next game.
static CMwRoutine PrepareForPlayingOnInternet(const CGameNetwork& session, CMwNodRef<CGameMasterServer> server,
                                              CMwNodRef<CGameDownloads> downloads)
{
    const auto request = server->GetBannedCryptedChecksumsList();
    const SGameMasterResult end =
        co_await AskBehindMessage(GetDialogs(), CMwNodRef<CGameMasterServerRequest>(request.Get()));
    for (const SDownloadedData& list : request->Answer) {
        if (!downloads || list.IsPresent()) continue;
        const SGameDownloadResult fetched = co_await downloads->DownloadOrUpdateFile(
            list.File, { list.Url, list.Checksum }, {}, 0, { .IsSilent = true, .OffersCancelIfSilent = true });
        if (fetched.IsCancelled || fetched.IsStuck) break;
    }
    if (end) server->BanChecksums(request->Answer);
    if (!server->IsLadderEnabled && !CurrentGame().IsDedicatedServer)
        co_await ShowMessageAndWait(session,
                                    Translated(u"Ladder disabled.\nYou won't be able to play in official mode."));
}

CMwRoutineOf<CGameNetwork::SSetUp> CGameCtnNetwork::MainLoop_SetUp()
{
    constexpr u32 kLoadingPageTime = 200; // how long the game waits after it has shown the loading page, in ms
    const SSetUp failed{ .HasFailed = true };
    if (IsPlayingOnInternet(*this) && !MasterServer->KnowsBannedChecksums) {
        co_await PrepareForPlayingOnInternet(*this, MasterServer, Downloads);
        if (!IsPlayingOnInternet(*this)) co_return failed;
    }
    FileTransfer->RevalidateDownloads();
    PublishServerAddress(*this);
    ApplyNetRates(*this);
    if (IsHosting) {
        GetCtnServerInfo().PlaygroundRoundNum = 1;
        GetCtnServerInfo().PlaygroundRoundNumToPlay = 2;
    }
    ResetSession();
    if (!IsInGame(*this)) co_return failed;
    if (const CFastString refusal = IsHosting ? CheckPlaylist() : CFastString(); !refusal.empty()) {
        co_await ShowMessageAndWait(*this, Translated(u"No maps in the playlist match the server settings.") + u'\n' +
                                               Translated(FromUtf8(refusal)));
        co_return failed;
    }
    if (NetMenus && !CurrentGame().IsDedicatedServer) {
        NetMenus->ShowLoadingPage(true);
        co_await WaitUntil([] { return false; }, kLoadingPageTime);
    }
    co_return SSetUp();
}

CMwRoutineOf<CGameNetwork::ENext> CGameCtnNetwork::MainLoop_RoundPrepare(bool)
{
    // in ms: how long the game waits between loading the map and starting the round, unless the player presses a key
    constexpr u32 kReadingTime = 3000;
    ErrorText.clear();
    // The skins of the last round can be released now, because nobody wears them between two rounds.
    if (App && !CurrentGame().IsDedicatedServer) App->UpdatePacksAvailabilityAndUse(true);
    if (PackManager) PackManager->TrimCache(); // nobody drives now
    if (IsServer) GetCtnServerInfo().ApplyPendingChanges();
    if (IsServer) GetCtnServerInfo().ApplyNextMaxCounts();
    const bool isLoaded = IsHosting ? co_await HostNextMap(*this) : co_await FetchMapOfServer(*this);
    if (NetMenus) NetMenus->ShowLoadingPage(false);
    if (!isLoaded) co_return ENext::Leave;
    if (IsRelay && !IsRelayReady(*this)) {
        Log("The game server doesn't accept relays.");
        co_return ENext::Leave;
    }
    ValidationMode = GetCtnServerInfo().ValidationMode;
    if (!App) CurrentGame().Map = MapFile->Map.Get();
    co_await StartRoundPlayground();
    if (!ErrorText.empty()) co_return ENext::Leave;
    // The car stands still, even if a key is held, until NetLoop_Synchronize lets all players start at once.
    SetForcedSpectator(*LocalPlayer, true);
    const bool isWriting = !Chat.Draft.empty(); // while the player writes a chat line, the keys belong to the chat
    if (App && !CurrentGame().IsDedicatedServer && !isWriting)
        co_await App->InputRouting->WaitUntilKeyPressed(kReadingTime);
    co_return ENext::GoOn;
}

CMwRoutineOf<CGameNetwork::ENext> CGameCtnNetwork::MainLoop_RoundEnd()
{
    const ENext next = co_await EndRoundPlayground();
    SetForcedSpectator(*LocalPlayer, false); // the round may have ended before its start
    App ? App->UnloadChallenge() : CurrentGame().Map.SetNod(nullptr);
    MapNeeds->ReleaseItems();
    MapFile->Map = nullptr;
    if (IsHosting) GetCtnServerInfo().MapUid = {};
    co_return next;
}
