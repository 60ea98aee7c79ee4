#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/hud/ui_config_mgr.h"
#include "game/online/ctn_master_server.h"
#include "game/online/master_server_session.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_tags.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league.h"
#include "game/scores/league_manager.h"
#include "game/session/admission.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/downloads.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/play/input_relay.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/forms.h"
#include "game/session/rounds/map_content.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/rounds/seats.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/tools/mode_services.h"
#include "game/session/tuning.h"
#include "net/master/account_rules.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "script/traits/storage.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

// Records of players. They stay when a player leaves, for the case that the player comes back.

CMwNodRef<CGameNetPlayerInfo> CGameCtnNetwork::CreatePlayerInfo() { return new CGamePlayerInfo; }
CMwNodRef<CGameNetServerInfo> CGameCtnNetwork::CreateServerInfo() { return new CGameCtnNetServerInfo; }

CGamePlayerInfo* CGameCtnNetwork::GetKeptPlayerInfo(const CFastString& login, bool create)
{
    const CFastString key = NormalizeLogin(login, false);
    const auto known = m_KeptPlayers.find(key);
    // Returns whether `player` is the local player and no longer has this login.
    const auto isOther = [&](const CGamePlayerInfo* player) {
        return player == LocalPlayer.Get() && player->GetLogin() != key;
    };
    if (known != m_KeptPlayers.end() && !isOther(known->second.Get())) return known->second.Get();
    if (!create) return nullptr;
    const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
    player->PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
    player->SetLogin(login);
    player->Name = WidenLatin1(login);
    return m_KeptPlayers.insert_or_assign(key, player).first->second.Get();
}

void CGameCtnNetwork::ForgetModeVariables()
{
    for (const auto& [login, player] : m_KeptPlayers) player->GetScriptTraits()->Local.Clear();
    UIConfigMgr->GetUIAll().GetScriptTraits()->Local.Clear();
}

CMwNodRef<CGameNetPlayerInfo> CGameCtnNetwork::FindCachedPlayerInfo(const CFastString& login)
{
    return static_cast<CGameNetPlayerInfo*>(GetKeptPlayerInfo(login, false));
}

// Checks of players who want to join

CFastString CGameCtnNetwork::CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const
{
    const bool passesOn = IsServer && !IsHosting;
    if (IsServerStateIn(*this, kNetMenus) || (passesOn && !IsRelayReady(*this))) return "Server not ready.";
    if (passesOn && request.Role != EGameRole::Spectator) return "Only spectators are accepted on this server.";
    if (!TakesNoPlaceAsGuest(*this, request.Login, request.Role)) {
        const CGameCtnNetServerInfo::SPlaces& places = GetCtnServerInfo().Places;
        const bool isPlayer = request.Role == EGameRole::Player;
        const CGameNetPlayerInfo* const former = FindStillListedPlayer(*this, request.Login, client.Remote);
        // 1 if the player comes back while the old connection still takes a place: the player gets that place
        const u32 own = former && former->HasPlayerPlace == isPlayer;
        if (isPlayer && places.Players >= places.MaxPlayers + own) return "There are too many players.";
        if (!isPlayer && places.Spectators >= places.MaxSpectators + own) return "There are too many spectators.";
    }
    return CGameNetwork::CheckJoinRequest(client, request);
}

CFastString CGameCtnNetwork::CheckPlayer(const CGameNetPlayerInfo& player) const
{
    const CFastString refusal = CGameNetwork::CheckPlayer(player);
    if (!refusal.empty()) return refusal;
    const CGameCtnNetServerInfo& server = GetCtnServerInfo();
    const bool countsPoints = server.LadderMode == CGameCtnNetServerInfo::ELadderMode::Forced && !player.WishSpectator;
    const float points = static_cast<const CGamePlayerInfo&>(player).Ladder.LadderScore;
    return countsPoints && points < server.LadderServerLimitMin
               ? "You do not have enough ladder points to connect to this server."
               : "";
}

CFastString CGameCtnNetwork::CheckMapSize(const CSystemFid* file) const
{
    const u32 most = std::min(g_GameNetTuning.MaxMapSize, CGameCtnNetForm::kMaxMapFile);
    // Maps in packs may have any size, because they are not sent: all players have the packs of their title.
    const bool isTooLong = file && !file->HasBytesElsewhere() && file->GetSize() > most;
    return isTooLong ? "Map size exceeds the limit." : "";
}

// Tells the players and the master server how many players there are. The master server answers with the name, the zone
// and the ladder points of each player.
static void TellCounts(CGameNetwork& session)
{
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate();
}

static void FindZone(CGamePlayerInfo& player)
{
    const CGameLeagueManager* const zones = CurrentGame().WorldZones.Get();
    player.ZoneLeague = zones ? zones->FindLeagueByZonePath(player.ZonePath) : nullptr;
    player.ZoneBitmap = nullptr;
}

static bool TakesNoPlaceAsGuest(const CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    const EGameRole role = player.IsReferee        ? EGameRole::Referee
                           : player.HasPlayerPlace ? EGameRole::Player
                                                   : EGameRole::Spectator;
    return TakesNoPlaceAsGuest(session, player.GetLogin(), role);
}

// Places are checked again here, because several players may have been accepted for the last one.
bool CGameCtnNetwork::AdmitPlayer(CGameNetPlayerInfo& player)
{
    if (!CGameNetwork::AdmitPlayer(player)) return false;
    m_KeptPlayers[player.GetLogin()] = &static_cast<CGamePlayerInfo&>(player);
    // Takes the zone that the player's own program has told. The master server's answer replaces it later.
    FindZone(static_cast<CGamePlayerInfo&>(player));
    UpdatePlayerCounts();
    MapNeeds->OnNeedsChanged();
    CountSpectators();
    if (!IsServer || &player == LocalPlayer.Get()) return true;
    const CGameCtnNetServerInfo::SPlaces& places = GetCtnServerInfo().Places;
    const bool hasPlace =
        TakesNoPlaceAsGuest(*this, player) ||
        (player.HasPlayerPlace ? places.Players <= places.MaxPlayers : places.Spectators <= places.MaxSpectators);
    if (hasPlace) TellCounts(*this);
    return hasPlace;
}

// Players on the guest list take no places. Nor does the local player of a dedicated server, because nobody plays
// there.
void CGameCtnNetwork::UpdatePlayerCounts()
{
    // in the game of another server, that server counts the players
    if (!ServerInfo || (IsInNetworkGame && !IsServer)) return;
    CGameCtnNetServerInfo::SPlaces& places = GetCtnServerInfo().Places;
    const bool passesOn = IsServer && !IsHosting;
    if (!passesOn) places.Players = places.ExtraGuestPlayers = 0;
    places.Spectators = places.ExtraGuestSpectators = 0;
    for (const auto& player : PlayerInfos) {
        if (CurrentGame().IsDedicatedServer && player == LocalPlayer) continue;
        const bool takesNoPlace = TakesNoPlaceAsGuest(*this, *player);
        if (player->HasPlayerPlace && !passesOn)
            ++(takesNoPlace ? places.ExtraGuestPlayers : places.Players);
        else
            ++(takesNoPlace ? places.ExtraGuestSpectators : places.Spectators);
    }
    ComputeLadderLevels(*this);
}

void CGameCtnNetwork::OnGuestsChanged()
{
    UpdatePlayerCounts();
    if (IsServer) TellCounts(*this);
}

// Players who join and leave.

static bool HasAccount(const CGameNetPlayerInfo& player)
{
    return !player.GetLogin().empty() && !player.GetLogin().starts_with('*');
}

static void TellAbout(const CGameCtnNetwork& session, const CGameNetPlayerInfo& player, const char16_t* what)
{
    if (session.NetPlayground && HasAccount(player))
        session.NetPlayground->ShowLine(FormatArgs(Translated(what), { player.Name }));
}

void CGameCtnNetwork::OnPlayerSynchronised(CGameNetPlayerInfo& player)
{
    if (!IsServer) return;
    MapNeeds->SendTo(player.GetPlayerId());
    SendMapOverrides(*this, player.GetPlayerId());
    if (IsHosting) AssignTeam(*this, player.GetPlayerId());
}

void CGameCtnNetwork::OnPlayerInfoChanged(CGameNetPlayerInfo& player)
{
    CGameNetwork::OnPlayerInfoChanged(player);
    MapNeeds->OnNeedsChanged();
    if (NetMenus) NetMenus->OnServersChanged();
}

void CGameCtnNetwork::OnPlayerDisconnected(CGameNetPlayerInfo& player)
{
    CGameNetwork::OnPlayerDisconnected(player);
    if (IsPlaying(*this)) TellAbout(*this, player, u"$0F0$<%1$> left the game");
    if (NetMenus) NetMenus->OnServersChanged();
}

// Frees the pictures of a player who has left, because m_KeptPlayers keeps the record. If the player comes back, the
// new record names the pictures again. Players at this machine keep theirs.
static void ForgetPictures(CGamePlayerInfo& player)
{
    if (player.PlayerType != CGameNetPlayerInfo::EPlayerType::Net) return;
    if (player.Avatar) player.Avatar->ResetImage();
    player.SetTagsPack(nullptr);
    player.LoadTags(nullptr, false); // there is no pack, so this only removes the loaded tags
}

void CGameCtnNetwork::OnPlayerLeft(CGameNetPlayerInfo& player)
{
    ForgetPictures(static_cast<CGamePlayerInfo&>(player));
    InputRelay->ForgetPlayer(player.GetPlayerId());
    if (player.HasPlayerPlace)
        FormerTeams[player.GetLogin()] = static_cast<const CGamePlayerInfo&>(player).PlaygroundTeamRequested;
    UpdatePlayerCounts();
    MapNeeds->OnNeedsChanged();
    CountSpectators();
    if (IsServer) TellCounts(*this);
}

void CGameCtnNetwork::OnPlayerKicked(CGameNetPlayerInfo& player)
{
    OwnModeServices->Ladder.Exclude(static_cast<const CGamePlayerInfo&>(player));
}

void CGameCtnNetwork::UpdatePlayingPlayers(CGameNetPlayerInfo& player)
{
    CGameNetwork::UpdatePlayingPlayers(player);
    CountSpectators();
    const bool isThere = player.PlayerType == CGameNetPlayerInfo::EPlayerType::Net && player.State & kNetInPlay;
    if (isThere && !std::exchange(MemberOf(*this, player).IsArrivalShown, true))
        TellAbout(*this, player, u"$0F0$<%1$> joined the game");
    if (NetMenus) NetMenus->OnServersChanged();
}

void CGameCtnNetwork::CountSpectators()
{
    using ESpectatorMode = CGameNetPlayerInfo::ESpectatorMode;
    if (!NetPlayground) return;
    for (const auto& player : PlayerInfos) {
        player->NbSpectators = 0;
        player->SpectatorMode = ESpectatorMode::Void;
    }
    for (const auto& player : PlayerInfos) {
        if (!IsWatching(*player) || player->IsReferee) continue;
        player->SpectatorMode = ESpectatorMode::Watcher;
        const u8 watched = player->SpectatorTargetId;
        CGameNetPlayerInfo* const target = FindPlayerInfoById(
            *this, watched == SNetPlayerIdPool::kNone ? NetPlayground->GetFollowedPlayer() : watched);
        if (!target) continue;
        ++target->NbSpectators;
        target->SpectatorMode = ESpectatorMode::Target;
        if (target == LocalPlayer.Get()) player->SpectatorMode = ESpectatorMode::LocalWatcher;
    }
}

void CGameCtnNetwork::OnPlayerOnlineInfos(const SGamePlayerOnlineInfos& infos)
{
    auto* const player = static_cast<CGamePlayerInfo*>(FindPlayerInfoByLogin(*this, infos.Login));
    if (!player) return;
    player->ZonePath = infos.ZonePath;
    player->Ladder.LadderRank = infos.LadderRank;
    player->Ladder.LadderScore = float(infos.LadderPoints);
    if (player == LocalPlayer.Get() && App) App->Scores->RecomputeLadderRank();
    if (IsServer && player != LocalPlayer.Get()) {
        // The points now come from the master server. Until now, the server knew only what the player has claimed, so
        // the lower limit is checked again here. A player who loses points later may stay.
        const bool isNew = !std::exchange(player->Ladder.IsFromMasterServer, true);
        // The name of the account is taken only from the first answer: later, another name may be the player's own
        // change.
        if (isNew && !infos.Name.empty() && infos.Name != player->Name) {
            player->Name = infos.Name;
            player->NetLevel = std::max<u32>(player->NetLevel, kPlayerScores);
            player->MarkChanged();
        }
        const CFastString refusal = isNew ? CheckPlayer(*player) : "";
        if (!refusal.empty()) return void(SendAdminMessage(*this, refusal, {}, player->GetPlayerId()));
    }
    if (IsServer) ComputeLadderLevels(*this);
    FindZone(*player);
    if (infos.TagsUrl.empty() || !PackManager || !Downloads) return;
    player->TagsSignatureIndex = infos.TagsKeyId;
    player->TagsSignature = infos.TagsSignature;
    const CFastStringInt name = u"tags\\" + WidenLatin1(player->GetLogin()) + u".tags.zip";
    CSystemPackDesc& pack = PackManager->GetPackDescForNameAndUrl(name, infos.TagsUrl, CacheFolder.Get());
    player->SetTagsPack(&pack);
    if (!pack.IsReady()) Downloads->CreatePackDescDataDownload(pack, {});
}

// Shows the flag of the player's zone once it has been downloaded.
static void ShowZone(CGamePlayerInfo& player)
{
    CPlugFileImg* const flag = player.ZoneLeague && !player.ZoneBitmap ? player.ZoneLeague->GetLogoImage() : nullptr;
    if (!flag) return;
    player.ZoneBitmap = new CPlugBitmap;
    player.ZoneBitmap->SetImage(flag);
}

// Loads the tags of players, and shows the flags of their zones, once the files have arrived from the web or from other
// players.
void CGameCtnNetwork::LoadPlayerTagsAndZoneFlags()
{
    for (const auto& each : PlayerInfos) {
        auto& player = static_cast<CGamePlayerInfo&>(*each);
        if (!CurrentGame().IsDedicatedServer) ShowZone(player);
        const CSystemPackDesc* const pack = player.TagsLoaded ? nullptr : player.GetTagsPack();
        if (!pack || !pack->IsReady()) continue;
        const bool isOwn = &player == LocalPlayer.Get();
        player.LoadTags(MasterServer ? MasterServer->FindKey(player.TagsSignatureIndex) : nullptr, isOwn);
        if (!isOwn) continue;
        if (const auto* const account = GetSignedInOrCurrentAccount())
            ApplyTagSelection(account->TagSelection, player.TagSelection);
        player.NetLevel = kPlayerAll;
        player.MarkChanged();
    }
}
