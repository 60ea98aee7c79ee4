/*
 * Advances a session by one tick. Status, votes, bills, interface and transfers are served even
 * outside a game, while the sending of infos, the statistics and the release of player ids wait
 * until the session is in one. Rate limits compare the core's millisecond clock with the time of
 * the last run.
 */
#include "core/commands/cmd_buffer_core.h"
#include "game/hud/ui_config_mgr.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/tools/bills.h"
#include "game/session/tools/status.h"
#include "game/session/tools/votes.h"

// A last time of 0 means "not yet" and passes at once. Unsigned subtraction survives a wrap of the
// clock: last 4294967290 and now 10 give 16.
static bool HasPassed(u32 last, u32 interval, u32 now) { return last == 0 || now - last > interval; }

void CGameNetwork::Tick()
{
    constexpr u32 kServerInfoInterval = 100, kPlayerInfosInterval = 500, kSampleInterval = 30000;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    ReportStatusChange(*this);
    UpdateCallVote(*this);
    Bills->Update();
    UIConfigMgr->SyncToPlayers(now);
    UIConfigMgr->UpdateSequenceCompletion(CMwCmdBufferCore::s_Instance->GetGameTime());
    FileTransfer->RunTransfers();
    KeepReachable(*this);
    if (!IsInGame(*this)) return;

    const bool isServerChanged = ServerInfo->LevelToSend != EServerInfoUpdate::None;
    if (IsServer && isServerChanged && HasPassed(m_ServerInfoTime, kServerInfoInterval, now)) {
        m_ServerInfoTime = now;
        SendServerInfo(*this);
    }
    if (HasPassed(m_PlayerInfosCheckTime, kPlayerInfosInterval, now)) {
        m_PlayerInfosCheckTime = now;
        // Both values are copied before SendChangedPlayerInfos runs, so nothing it does to them
        // can affect the local send below.
        const bool isLocalChanged = LocalPlayer->Changed;
        const u32 level = LocalPlayer->NetLevel;
        if (IsServer) SendChangedPlayerInfos(*this);
        if (!IsHosting && isLocalChanged) {
            SendLocalPlayerInfo(*this, level);
            LocalPlayer->NetLevel = kPlayerState;
            LocalPlayer->Changed = false;
            UpdatePlayingPlayers(*LocalPlayer);
        }
    }
    if (!IsServer)
        UpdatePacketLoss(now);
    else if (now - Statistics.LastSample > kSampleInterval) {
        Statistics.LastSample = now;
        Statistics.PlayerSum += u32(PlayingPlayers.size());
        // Samples is raised before the division, so the first sample divides by 1, not 0.
        Statistics.PlayerMean = Statistics.PlayerSum / ++Statistics.Samples;
    }
    g_PlayerIds.FlushReleasedIds();
}

void CGameNetwork::UpdatePacketLoss(u32 now)
{
    constexpr u32 kInterval = 100;
    // The newest entry lies just before NextIndex in the ring. Adding size avoids going below
    // zero: with size 50 and NextIndex 0, the index is 49.
    const u32 size = u32(PacketLoss.Times.size()), latest = PacketLoss.Times[(PacketLoss.NextIndex + size - 1) % size];
    if (latest != SMeasuredPacketLoss::kNoTime && now - latest < kInterval) return;
    float ratio = 0;
    if (CNetConnection* const server = Client->GetMainConnection()) {
        ratio = server->GetLossRatio();
        PacketLoss.Lost += server->Numbering.Received.Lost;
        // Cleared after Lost was added to the total, so no loss is counted twice.
        server->Numbering.Received.Lost = server->Numbering.Received.Total = 0;
    }
    PacketLoss.Percent[PacketLoss.NextIndex] = ratio * 100;
    PacketLoss.Times[PacketLoss.NextIndex] = now;
    PacketLoss.NextIndex = (PacketLoss.NextIndex + 1) % size;
}
