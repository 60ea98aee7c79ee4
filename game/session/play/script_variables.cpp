#include "game/session/play/script_variables.h"

#include "core/compress.h"
#include "core/log.h"
#include "game/hud/ui_config_mgr.h"
#include "game/players/net_player_info.h"
#include "game/session/messages/playground_form.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "net/session/connection.h"

static constexpr u32 kInterval = 300; // in ms: how long Update waits before it sends the variables of an SChannel again
static constexpr u32 kMaxPerServer = 0x9FFFFF, kMaxPerPlayer = 0x100000, kMaxPacked = 0xFC00;

// Returns whether the variables of a player can do no harm. The script of a mode goes through them, and must neither
// fail because of them nor take long.
static bool AreHarmless(const CScriptTraitStorage& ofPlayer)
try {
    constexpr u64 kMaxWeight = 2000, kLine = 32;
    u64 weight = 0; // counts each value, and every 32 characters of a text
    const auto weigh = [&](const SScriptType& type, const SScriptSlot& value) {
        CheckScriptValue(type.Kind, value);
        weight += 1 + (type.Kind == EScriptType::Text ? TextOf(value).size() / kLine : 0);
    };
    for (const auto& variable : ofPlayer.GetVariables()) ForEachScriptValue(*variable.Type, variable.Value, weigh);
    return weight <= kMaxWeight;
} catch (const SScriptFailure&) { // thrown for NaN and infinity
    return false;
}

void CGameNetScriptVarSync::Reset()
{
    m_Players.clear();
    m_Server = { .Variables = m_Server.Variables };
    m_Server.Variables->ReadHere.Clear();
    m_Server.Variables->WrittenHere.Clear();
}

void CGameNetScriptVarSync::ForgetMode()
{
    if (!m_Session.PlayersUI->IsOnline()) return Reset();
    for (auto& [id, channel] : m_Players) {
        channel.Variables->ReadHere.Clear();
        channel.Variables->WrittenHere.Clear();
    }
}

// Forgets what pages have written, and tells the server at once. Otherwise, if the next pages soon wrote the same
// values again, nothing would seem to have changed, and the server would not get them.
void CGameNetScriptVarSync::ForgetPages()
{
    m_Server.Variables->WrittenHere.Clear();
    m_Session.UIConfigMgr->GetLocalPlayerConfig().GetScriptTraits()->Local.Clear();
    Send(m_Server, CGameNetForm::kServer);
}

void CGameNetScriptVarSync::Update(u32 now)
{
    const bool isOnline = m_Session.PlayersUI->IsOnline();
    if (isOnline && !IsPlaying(m_Session)) return;
    const auto sendInTime = [&](SChannel& channel, u8 target) {
        if (channel.LastSend && now - *channel.LastSend < kInterval) return;
        channel.LastSend = now;
        Send(channel, target);
    };
    // Loops over a copy of the list, because sending disconnects players for whom too much data waits, which removes
    // them from the list.
    for (const auto& player : std::vector(m_Session.PlayerInfos.begin(), m_Session.PlayerInfos.end())) {
        const u8 id = player->GetPlayerId();
        const bool isHere =
            isOnline ? IsSyncState(player->State) : player == m_Session.PlayersUI->GetFirstPlayerAtScreen();
        if (isHere && m_Session.UIConfigMgr->FindUI(id)) sendInTime(m_Players[id], id);
    }
    sendInTime(m_Server, CGameNetForm::kServer);
}

void CGameNetScriptVarSync::Send(SChannel& channel, u8 target)
{
    const bool isFromServer = target != CGameNetForm::kServer;
    CClassicBufferMemory state;
    CClassicArchive archive(state, CClassicArchive::Writes);
    channel.Variables->WrittenHere.Archive(archive);
    u32 sharedCount = 0; // the length of a list of variables that are the same for all players, which is always empty
    if (isFromServer) archive.DoNat32(&sharedCount);
    if (state.Bytes == channel.Sent) return;

    const u32 checksum = ComputeCrc32(state.Bytes);
    if (checksum == channel.UnsendableChecksum) return;
    CGameNetFormPlayground form(CGameNetFormPlayground::ScriptVariables);
    if (isFromServer ? state.Bytes.size() <= kMaxPerServer
                     : state.Bytes.size() <= kMaxPerPlayer && AreHarmless(channel.Variables->WrittenHere))
        form.Difference.Packed = Deflate(state.Bytes, -1, EZlib::Stream, channel.Sent);
    if (form.Difference.Packed.empty() || form.Difference.Packed.size() > kMaxPacked) {
        channel.UnsendableChecksum = checksum;
        return Log("The script variables for player " + std::to_string(target) + " are too large to be sent.");
    }
    channel.UnsendableChecksum = 0;
    channel.Sent = std::move(state.Bytes);
    SendGameForm(m_Session, form, target, isFromServer);
}

void CGameNetScriptVarSync::Receive(const CGameNetFormPlayground& form)
{
    const bool isFromServer = form.Sender == CGameNetForm::kServer;
    SChannel& channel = isFromServer ? m_Server : m_Players[form.Sender];
    const u32 most = isFromServer ? kMaxPerServer : kMaxPerPlayer;
    CClassicBufferMemory state;
    const bool isSound = Inflate(form.Difference.Packed, &state.Bytes, most, EZlib::Stream, channel.Received);
    CNetConnection::CountUnpacked(isSound ? state.GetSize() : most);
    if (!isSound) {
        if (isFromServer) return;
        throw CClassicBufferException{ 0, u"The script variables of a player are damaged" };
    }
    CClassicArchive archive(state, CClassicArchive::Reads);
    // texts from players are made harmless, because scripts may put them into pages
    channel.Variables->ReadHere.Archive(archive, !isFromServer);
    if (!isFromServer && !AreHarmless(channel.Variables->ReadHere)) channel.Variables->ReadHere.Clear();
    channel.Received = std::move(state.Bytes);
}
