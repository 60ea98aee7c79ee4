#include "game/session/file_transfer.h"

#include "game/online/master_server.h"
#include "game/players/net_player_info.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/network.h"
#include "game/session/role.h"

#include <algorithm>

MW_CLASS_TABLE(CGameNetFileTransfer) = {
    .ClassId = 0x03068000,
};

CGameNetFileTransfer::CGameNetFileTransfer(CGameNetwork& session)
    : CNetFileTransfer(session.MasterServer.Get()), m_Session(session)
{
}

bool CGameNetFileTransfer::IsSessionConnection(const CNetConnection& connection) const
{
    const auto isIt = [&](const SNetServerConnectionRef& player) { return player->Connection.Get() == &connection; };
    return (m_Session.Client && m_Session.Client->GetMainConnection() == &connection) ||
           (m_Session.Server && std::ranges::any_of(m_Session.Server->Players, isIt));
}

bool CGameNetFileTransfer::HasJoinedLanServer() const { return IsServerInLocalNetwork(m_Session); }

void CGameNetFileTransfer::MakePlayerStranger(u8 playerId)
{
    for (const auto& peer : IPSources)
        if (peer->PlayerUId == playerId) peer->BecomeStranger();
}

static u32 Less(u32 all, u32 taken) { return all - std::min(all, taken); }

// Returns the part of the rate `upload` that files may use. While the player is in another host's game, the game comes
// first: when the ping is much worse than the best one so far, files get only little for a while. They still get some,
// because the other players wait for this player's skin.
u32 CGameNetFileTransfer::LimitForGame(u32 upload)
{
    // For a while after the ping was bad, files get an eighth of `upload`, but at least 2000 bytes a second.
    constexpr u32 kShare = 8, kLeast = 2000;
    if (!m_Session.IsInNetworkGame || m_Session.IsHosting) {
        m_BestPing = -1;
        return upload;
    }
    const s32 ping = m_Session.Client->TimeSync.GamePing;
    if (ping >= 0 && (m_BestPing < 0 || ping < m_BestPing)) m_BestPing = ping;
    const s32 delay = ping - m_BestPing;
    if (delay >= 80) {
        m_LastBadPingTime = GetNow();
        m_SlowDuration = delay >= 200 ? 60'000 : 15'000;
    }
    if (GetNow() - m_LastBadPingTime >= m_SlowDuration) m_SlowDuration = 0;
    return m_SlowDuration == 0 ? upload : std::max(upload / kShare, kLeast);
}

void CGameNetFileTransfer::RunTransfers()
{
    const CGameNetServer& server = *m_Session.Server;
    const CGameNetClient& client = *m_Session.Client;
    const u32 downloadRate = m_Session.LocalPlayer->DownloadRate, uploadRate = m_Session.LocalPlayer->UploadRate;
    u32 download = Less(downloadRate, g_NetTransferParams.DownloadRateReserve) / 2;
    u32 upload = Less(uploadRate, g_NetTransferParams.UploadRateReserve) / 2;
    if (IsPlaying(m_Session)) {
        constexpr u32 kMargin = 1000;
        const u32 fromWeb = m_Session.MasterServer ? m_Session.MasterServer->GetReceivingRate() : 0;
        const u32 received = server.GetReceivingRate() + client.GetReceivingRate() + fromWeb;
        const u32 sent = server.GetSendingRate() + client.GetSendingRate();
        download = Less(downloadRate, Less(received, GetReceivingSize()));
        upload = Less(uploadRate, Less(sent, GetSendingSize()) + kMargin);
    }
    IsEmissionSaturated = client.GetWaiting().Bytes != 0 || server.IsLineFull();
    upload = std::min(upload, LimitForGame(upload));
    SetReceiveBandwidthLimit(download);
    SetSendBandwidthLimit(IsEmissionSaturated ? 0 : upload);
    Update();
    StoreTerminatedDownloads();
}
