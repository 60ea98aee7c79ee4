#include "game/session/ctn_network.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/online/ctn_server_info.h"
#include "game/players/player_info.h"
#include "game/session/game_client.h"
#include "game/session/messages/time_sync_form.h"
#include "game/session/play/input_relay.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/server_lists.h"
#include "game/session/tuning.h"
#include "system/packs/pack_desc.h"

MW_CLASS_TABLE(CGameCtnNetwork) = {
    .ClassId = 0x030D2000,
};

CGameCtnNetwork::CGameCtnNetwork(CGameMasterServer* masterServer, CGameCtnApp* app)
    : CGameNetwork(masterServer, app), InputRelay(std::make_unique<CGameInputRelay>(*this))
{
}
CGameCtnNetwork::~CGameCtnNetwork() { ModeScript.SetNod(nullptr); } // which takes away what players see of it

CMwNodRef<CGameNetPlayerInfo> CGameCtnNetwork::CreatePlayerInfo() { return new CGamePlayerInfo; }
CMwNodRef<CGameNetServerInfo> CGameCtnNetwork::CreateServerInfo() { return new CGameCtnNetServerInfo; }

static CGameCtnNetServerInfo::SPlaces& PlacesOf(const CGameNetwork& session)
{
    return static_cast<CGameCtnNetServerInfo&>(*session.ServerInfo).Places;
}

CFastString CGameCtnNetwork::CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const
{
    const bool passesOn = IsServer && !IsHosting;
    if (IsServerStateIn(*this, kNetMenus) || (passesOn && !IsRelayReady(*this))) return "Server not ready.";
    if (passesOn && request.Role != EGameRole::Spectator) return "Only spectators are accepted on this server.";
    if (!Lists->Guests.Has(request.Login)) {
        const CGameCtnNetServerInfo::SPlaces& places = PlacesOf(*this);
        const bool isPlayer = request.Role == EGameRole::Player;
        if (isPlayer && places.Players >= places.MaxPlayers) return "There are too many players.";
        if (!isPlayer && places.Spectators >= places.MaxSpectators) return "There are too many spectators.";
    }
    return CGameNetwork::CheckJoinRequest(client, request);
}

CFastString CGameCtnNetwork::CheckPlayer(const CGameNetPlayerInfo& player) const
{
    const CFastString refusal = CGameNetwork::CheckPlayer(player);
    if (!refusal.empty()) return refusal;
    const auto& server = static_cast<const CGameCtnNetServerInfo&>(*ServerInfo);
    const bool countsPoints = server.LadderMode == CGameCtnNetServerInfo::ELadderMode::Forced && !player.WishSpectator;
    const float points = static_cast<const CGamePlayerInfo&>(player).Ladder.LadderScore;
    return countsPoints && points < server.LadderServerLimitMin
               ? "You do not have enough ladder points to connect to this server."
               : "";
}

CFastString CGameCtnNetwork::CheckMap(const CSystemPackDesc& map) const
{
    const CSystemFid* const file = map.GetFid(); // those within a title are everywhere
    const bool isTooLong = file && !file->IsInContainer() && file->GetSize() > GameNetTuning.MaxMapSize;
    return isTooLong ? "Map size exceeds the limit." : "";
}

bool CGameCtnNetwork::AdmitPlayer(CGameNetPlayerInfo& player)
{
    if (!CGameNetwork::AdmitPlayer(player)) return false;
    UpdatePlayerCounts();
    return true;
}

void CGameCtnNetwork::OnPlayerLeft(CGameNetPlayerInfo& player)
{
    InputRelay->ForgetPlayer(player.GetPlayerId());
    UpdatePlayerCounts();
}

// Guests take no places.
void CGameCtnNetwork::UpdatePlayerCounts()
{
    if (!ServerInfo || (IsInNetworkGame && !IsServer)) return; // the server counts
    CGameCtnNetServerInfo::SPlaces& places = PlacesOf(*this);
    const bool passesOn = IsServer && !IsHosting;
    if (!passesOn) places.Players = places.PlayerOffset = 0;
    places.Spectators = places.SpectatorOffset = 0;
    for (const auto& player : PlayerInfos) {
        const bool isGuest = Lists->Guests.Has(player->GetLogin());
        if (player->NetFlag3 && !passesOn)
            ++(isGuest ? places.PlayerOffset : places.Players);
        else
            ++(isGuest ? places.SpectatorOffset : places.Spectators);
    }
}

void CGameCtnNetwork::Tick()
{
    CGameNetwork::Tick();
    if (IsInNetworkGame && !IsHosting) SendTimeSync();
}

void CGameCtnNetwork::OnPlaygroundSyncForm(CGameNetFormPlaygroundSync& form, u8 sender)
{
    InputRelay->Receive(form, sender);
}

void CGameCtnNetwork::SendTimeSync()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    SGameNetMember& local = MemberOf(*this, *LocalPlayer);
    if (!Client->IsServerConnectionEstablished() || IsLate(core) ||
        core.Timer.NowMs - local.LastTimeSync < GameNetTuning.TimeSyncInterval)
        return;
    CGameNetFormTimeSync form;
    Client->Send(form);
    ++local.TimeSyncCount;
    local.LastTimeSync = core.Timer.NowMs;
}
