#include "game/session/play/script_variables.h"

#include "core/compress.h"
#include "core/log.h"
#include "game/players/net_player_info.h"
#include "game/session/messages/playground_form.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "net/session/connection.h"

static constexpr u32 kInterval = 300; // ms
static constexpr u32 kMostOfServer = 0x9FFFFF, kMostOfPlayer = 0x100000, kMostPacked = 0xFC00;

void CGameNetScriptVarSync::Reset()
{
    m_Players.clear();
    m_Server = { .Variables = m_Server.Variables };
    m_Server.Variables->Read.Clear();
    m_Server.Variables->Write.Clear();
}

void CGameNetScriptVarSync::ForgetMode()
{
    if (!m_Session.PlayersUI->IsOnline()) return Reset();
    m_Server.Variables->Write.Clear(); // of its pages on this machine
    for (auto& [id, channel] : m_Players) channel.Variables->Write.Clear();
}

void CGameNetScriptVarSync::Update(u32 now)
{
    const bool isOnline = m_Session.PlayersUI->IsOnline();
    if (isOnline && !IsPlaying(m_Session)) return;
    // Who takes no more messages is sent away.
    for (const auto& player : std::vector(m_Session.PlayerInfos.begin(), m_Session.PlayerInfos.end())) {
        const u8 id = player->GetPlayerId();
        const bool isHere = isOnline ? IsSyncState(player->State) : player == m_Session.PlayersUI->GetReader();
        if (isHere && m_Session.UIConfigMgr->FindUI(id)) Send(m_Players[id], id, now);
    }
    Send(m_Server, CGameNetForm::kServer, now);
}

void CGameNetScriptVarSync::Send(SChannel& channel, u8 target, u32 now)
{
    if (channel.LastSend && now - *channel.LastSend < kInterval) return;
    channel.LastSend = now;
    const bool isFromServer = target != CGameNetForm::kServer;
    CClassicBufferMemory state;
    CClassicArchive archive(state, CClassicArchive::Writes);
    channel.Variables->Write.Archive(archive);
    u32 sharedCount = 0; // of variables for all players
    if (isFromServer) archive.DoNat32(&sharedCount);
    if (state.Bytes == channel.Sent) return;

    const u32 checksum = ComputeCrc32(state.Bytes);
    if (checksum == channel.Refused) return;
    CGameNetFormPlayground form(CGameNetFormPlayground::ScriptVariables);
    if (state.Bytes.size() <= (isFromServer ? kMostOfServer : kMostOfPlayer))
        form.Difference.Packed = Deflate(state.Bytes, -1, EZlib::Stream, channel.Sent);
    if (form.Difference.Packed.empty() || form.Difference.Packed.size() > kMostPacked) {
        channel.Refused = checksum;
        return Log("The script variables for player " + std::to_string(target) + " are too large to be sent.");
    }
    channel.Refused = 0;
    channel.Sent = std::move(state.Bytes);
    SendGameForm(m_Session, form, target, isFromServer);
}

void CGameNetScriptVarSync::Receive(const CGameNetFormPlayground& form)
{
    const bool isFromServer = form.Sender == CGameNetForm::kServer;
    SChannel& channel = isFromServer ? m_Server : m_Players[form.Sender];
    const u32 most = isFromServer ? kMostOfServer : kMostOfPlayer;
    CClassicBufferMemory state;
    const bool isSound = Inflate(form.Difference.Packed, &state.Bytes, most, EZlib::Stream, channel.Received);
    CNetConnection::CountUnpacked(isSound ? state.GetSize() : most);
    if (!isSound) {
        if (isFromServer) return;
        throw CClassicBufferException{ 0, u"Script variables that nothing can follow" };
    }
    CClassicArchive archive(state, CClassicArchive::Reads);
    channel.Variables->Read.Archive(archive);
    channel.Received = std::move(state.Bytes);
}
