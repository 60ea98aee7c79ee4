/*
 * Exchanges the inputs of players between machines as timed records of one fixed size. `Update`
 * drives it: a client sends its own latest record to the server, the server sends each receiver
 * the latest records of the others, and both replay received records once the game clock reaches
 * their time. `Receive` only stores records and announces them to the input source, and it does
 * nothing before `Start`. The state is kept per player id in `m_Players`: the records sorted by
 * time, when and how much was last sent, and what was relayed from whom.
 */
#include "game/session/play/input_relay.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/online/server_info.h"
#include "game/players/input_source.h"
#include "game/players/player.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/messages/game_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/update_rates.h"

#include <algorithm>

namespace {

// In ms: how long a receiver waits at least for the next records, and how far a record may be ahead of the clock.
constexpr u32 kSendInterval = 1000, kMaxAhead = 30000;
// Added to the size of the records when the bytes of a message are counted against rates and
// budgets.
constexpr u32 kHeaderSize = 8; // the size of a message's header
// Lets two unsigned bytes hold a signed distance between a record's time and its message's time,
// from -32767 to +32768 ms.
constexpr s32 kTimeOffset = 0x7FFF;

u32 GameTime() { return CMwCmdBufferCore::s_Instance->GetGameTime(); }

CGameInputSource* SourceOf(const CGameNetPlayerInfo& player)
{
    CGamePlayer* const inGame = static_cast<const CGamePlayerInfo&>(player).PlayerLink.Get();
    return inGame ? inGame->GetInputSource() : nullptr;
}

// How much data holds up all records, and for how long it has waited to be sent. On a server, data only counts if the
// line is full. On a client, only data for the server counts, and not what other players fetch.
struct SBacklog {
    explicit SBacklog(const CGameNetwork& session)
    {
        const u32 now = session.Server->GetNow();
        const CNetConnection* const server = session.Client->GetMainConnection();
        const SNetWaiting none;
        for (const SNetWaiting& waiting : { session.Server->IsLineFull() ? session.Server->GetWaiting() : none,
                                            server ? server->GetWaiting() : none }) {
            Bytes += waiting.Bytes;
            // `Since` is only used where something waits. A large age from an empty queue would
            // make the rate in `Exceeds` look small.
            if (waiting.Bytes != 0) Age = std::max(Age, now - waiting.Since);
        }
        // The minimum keeps the unsigned difference from wrapping when file transfers sent more
        // than what waits now.
        OfGame = Bytes - std::min<u64>(Bytes, session.FileTransfer->GetSendingSize());
    }
    // With a rate of 10000, 10001 waiting bytes are too many. So are 2000 bytes of game data whose
    // oldest part has waited 100 ms, since that makes 20000 per second. `Age` starts at 1, so the
    // division is always possible.
    bool Exceeds(u64 rate) const { return Bytes > rate || OfGame * 1000 / Age > rate; }

    u64 Bytes = 0, OfGame = 0; // OfGame: Bytes, less what file transfers sent in the last second
    u32 Age = 1;               // in ms, how long the oldest data has waited
};

} // namespace

// The records of players' inputs

CGameInputRelay::SRecord& CGameInputRelay::SPlayer::GetRecord(u32 time)
{
    // Keeps `Records` sorted by time with one record per time, which `Trim` and
    // `ApplyPendingRecords` rely on. A caller that assigns to the result replaces an older record
    // of the same time.
    const auto place = std::ranges::lower_bound(Records, time, {}, &SRecord::Time);
    return place != Records.end() && place->Time == time ? *place : *Records.insert(place, { time });
}

// Removes records from `future` on, and those up to `past` while more than `minCount` remain. With
// times 100, 200 and 300, `past` 300 and `minCount` 1, the record of 300 stays. `minCount` does
// not protect records from the first loop.
void CGameInputRelay::SPlayer::Trim(u32 past, u32 future, size_t minCount)
{
    while (!Records.empty() && Records.back().Time >= future) Records.pop_back();
    while (Records.size() > minCount && Records.front().Time <= past) Records.pop_front();
}

// Creates the entry on first use. Code that must cope with a player without an entry reads
// `m_Players` directly and checks for null.
CGameInputRelay::SPlayer& CGameInputRelay::PlayerOf(const CGameNetPlayerInfo& player)
{
    std::unique_ptr<SPlayer>& found = m_Players[player.GetPlayerId()];
    if (!found) found = std::make_unique<SPlayer>();
    return *found;
}

void CGameInputRelay::Start()
{
    if (m_Command) return;
    m_ServerClock = m_ClientClock = { .Last = GameTime() };
    m_NextReceiver = m_LastUpdate = 0;
    CGameNetFormPlaygroundSync::s_RecordSize = GetRecordSize(); // records may arrive before the first `Update`
    m_Command = &CMwCmdBufferCore::s_Instance->GetBuffer(kMomentInputRouting)
                     .AddFastCall(MwBind<&CGameInputRelay::Update>(*this));
    ApplyNetRates(m_Session);
}

void CGameInputRelay::Stop()
{
    // Without a command, `Receive` ignores messages until the next `Start`. The stored records
    // stay until `Reset`.
    if (m_Command) m_Command->Stop();
    m_Command = nullptr;
}

void CGameInputRelay::Reset()
{
    for (auto& player : m_Players) player = nullptr;
}

void CGameInputRelay::ForgetPlayer(u8 id)
{
    m_Players[id] = nullptr;
    // If another player gets this id later, the old times must not make `BuildSendList` believe
    // that the new player's records have been relayed already.
    for (const auto& player : m_Players)
        if (player) player->RelayedFrom[id] = {};
}

void CGameInputRelay::Update()
{
    if (!IsPlaying(m_Session)) return;
    const u32 now = GameTime();
    // Stored times would now lie in the future, and unsigned differences such as `now - LastSend`
    // would wrap to huge values.
    if (now < std::exchange(m_LastUpdate, now)) Reset(); // the clock was set back
    CGameNetFormPlaygroundSync::s_RecordSize = GetRecordSize();
    // Does nothing more if records were already sent at this game time, as can happen when two
    // updates fall into the same millisecond.
    if (PlayerOf(*m_Session.LocalPlayer).LastSend >= now) return;
    SendLocalRecord(now);
    RelayRecords(now);
    ApplyPendingRecords(now);
}

bool CGameInputRelay::CanExchangeRecords(const CGameNetPlayerInfo& player) const
{
    return CMwCmdBufferCore::s_Instance->IsSimulationEnabled && player.State == kNetPlaying && !player.IsInactive;
}

// Returns whether a new record was stored. `RelayRecords` ignores the result, because it can relay
// the previous record too.
bool CGameInputRelay::CaptureLocalRecord(u32 now)
{
    constexpr u32 kRepeatInterval = 300, kLongestAhead = 10000;
    CGameInputSource* const source = SourceOf(*m_Session.LocalPlayer);
    if (!source || !source->IsActive()) return false;
    SPlayer& player = PlayerOf(*m_Session.LocalPlayer);
    // Unchanged input is recorded again only after a pause. If the last record was taken at 1000,
    // a call at 1200 stores nothing and one at 1300 does.
    if (!source->HasNewInput() && !player.Records.empty() && now - player.Records.back().Arrival < kRepeatInterval)
        return false;
    const u32 time = source->GetTime();
    // Leaves at most one older record, and drops those far ahead of the source's time, which would
    // otherwise stay at the back and count as the latest.
    player.Trim(time, time + kLongestAhead, 1);
    player.GetRecord(time) = { .Time = time, .Arrival = now, .Bytes = source->WriteRecord(GetCaptureSize()) };
    return true;
}

// Adds the latest record of a player to a message.
void CGameInputRelay::WriteRecord(CGameNetFormPlaygroundSync& form, u8 player) const
{
    const SPlayer* const sender = m_Players[player].get();
    if (!sender || sender->Records.empty() || sender->Records.back().Bytes.empty()) return;
    const SRecord& record = sender->Records.back();
    // A record 40 ms older than the message gives 32767 - 40 = 32727, or 0x7FD7, written as the
    // bytes D7 and 7F. Times too far away are clamped to the nearest one that fits.
    const s64 offset = std::clamp<s64>(s64(record.Time) - form.Time + kTimeOffset, 0, 0xFFFF);
    form.Records.insert(form.Records.end(), { player, u8(offset), u8(offset >> 8) });
    const size_t start = form.Records.size(), size = CGameNetFormPlaygroundSync::s_RecordSize;
    // `resize` fills with zeros, so a short record is padded and a long one is cut below.
    // `Receive` splits messages by this fixed size.
    form.Records.resize(start + size);
    std::copy_n(record.Bytes.begin(), std::min(size, record.Bytes.size()), form.Records.begin() + start);
}

// Sending the record of the local player

void CGameInputRelay::SendLocalRecord(u32 now)
{
    const u32 period = g_NetUpdateRates.StateSendPeriod;
    if (!m_Session.IsInNetworkGame || m_Session.IsHosting) return;
    if (m_ClientClock.Add(now) < period) return;
    // Time saved up during a stall does not lead to a burst. With a period of 50 and a catch-up of
    // 100, 270 ms become (270 - 50) % 100 = 20. The period is spent even if a check below holds
    // the record back.
    m_ClientClock.UnspentTime = (m_ClientClock.UnspentTime - period) % g_NetUpdateRates.StateSendCatchUp;

    const CGameNetPlayerInfo& local = *m_Session.LocalPlayer;
    SPlayer& player = PlayerOf(local);
    const CNetConnection* const server = m_Session.Client->GetMainConnection();
    if (!server || server->IsTCPSaturated || server->WasUDPPacketDropped) return;
    if (IsWatching(local) || !CanExchangeRecords(local) || now - player.LastSend < kSendInterval) return;
    const SBacklog backlog(m_Session);
    const u64 others = m_Session.PlayerInfos.size() - 1;
    // The second test assumes that each other player has as much waiting for the server. With 500
    // bytes here and 9 others, the server must be able to take 4500 per second.
    if (backlog.Exceeds(local.UploadRate) || m_Session.ServerInfo->GetDownloadRate() < backlog.OfGame * others) return;

    CGameNetFormPlaygroundSync form;
    form.Time = now;
    if (CaptureLocalRecord(now)) WriteRecord(form, local.GetPlayerId());
    if (form.Records.empty()) return;
    player.LastSend = now;
    player.LastBytes = u32(form.Records.size()) + kHeaderSize;
    m_Session.Client->Send(form);
}

// Passing on records, on the server

void CGameInputRelay::RelayRecords(u32 now)
{
    const u32 period = g_NetUpdateRates.UploadStepPeriod;
    if (!m_Session.IsServer) return;
    u32 periods = m_ServerClock.Add(now) / period;
    if (periods == 0) return;
    // One full period is left for the next update. With a period of 100 and 350 ms saved up, 2 of
    // the 3 periods are spent and 150 ms remain.
    if (periods > 1) --periods;
    m_ServerClock.UnspentTime -= periods * period;

    const u64 rate = m_Session.LocalPlayer->UploadRate;
    const SBacklog backlog(m_Session);
    if (backlog.Exceeds(rate)) return;
    // Bytes that already wait reduce the budget. At a rate of 50000, two periods of 100 ms allow
    // 10000 bytes, but with 45000 waiting only 5000 are left. `Exceeds` has made sure that the
    // subtraction cannot wrap.
    const u64 budget = std::min(rate * period * periods / 1000, rate - backlog.Bytes);
    // Must come before the loop, so that the receivers get the host's own latest input along with
    // the others.
    CaptureLocalRecord(now);

    // A copy of the list, because sending disconnects players for whom too much data waits, which removes them from the
    // list.
    const std::vector receivers(m_Session.PlayerInfos.begin(), m_Session.PlayerInfos.end());
    u64 sent = 0;
    for (size_t i = 0; i < receivers.size() && sent < budget; ++i) {
        const size_t place = (m_NextReceiver + i) % receivers.size();
        sent += SendTo(*receivers[place], now, budget - sent);
        // The next round starts behind the receiver at whom the budget ran out, so that the
        // players at the end of the list get their turn. The remainder above copes with a list
        // that has become shorter.
        if (sent >= budget) m_NextReceiver = u32(place) + 1;
    }
    if (sent == 0) return;
    SPlayer& local = PlayerOf(*m_Session.LocalPlayer);
    local.LastSend = now;
    local.LastBytes = u32(sent);
}

u64 CGameInputRelay::SendTo(const CGameNetPlayerInfo& receiver, u32 now, u64 budget)
{
    const SNetServerConnectionRef client = m_Session.Server->FindPlayer(receiver.GetPlayerId());
    if (!client || !CanExchangeRecords(receiver)) return 0;
    // On a slow line, records would come later and later behind all that waits already.
    if (client->Connection->GetWaiting().Bytes > m_Session.LocalPlayer->UploadRate) return 0;
    SPlayer& player = PlayerOf(receiver);
    const u32 elapsed = now - player.LastSend;
    // The last sending is spread over the time since then: 6000 bytes sent 1500 ms ago make 4000
    // per second, too much for a receiver with a rate of 3000. The first test also rules out a
    // division by zero.
    if (elapsed < kSendInterval || player.LastBytes * u64(1000) / elapsed > receiver.DownloadRate) return 0;

    const u64 share = receiver.DownloadRate / 5;
    const size_t recordSize = CGameNetFormPlaygroundSync::s_RecordSize + CGameNetFormPlaygroundSync::kRecordHeader;
    // A record is added while the size is at most `limit`, so a message can end one record above
    // it. Subtracting `recordSize` keeps even that within `kMaxSize`.
    const size_t limit = std::min<u64>(CGameNetFormPlaygroundSync::kMaxSize - recordSize, share);
    const std::vector<SEntry> entries = BuildSendList(receiver, now);
    std::vector<CMwNodRef<CGameNetFormPlaygroundSync>> forms;
    u64 sent = 0;
    // The limits are checked before each message, so the last one may exceed `share` or `budget` a
    // little. `RelayRecords` allows for this by stopping as soon as `sent` reaches its budget.
    for (auto entry = entries.begin(); entry != entries.end() && sent < share && sent < budget;) {
        const CMwNodRef<CGameNetFormPlaygroundSync> form(new CGameNetFormPlaygroundSync);
        form->Time = now;
        for (; entry != entries.end() && form->Records.size() <= limit; ++entry) {
            WriteRecord(*form, entry->Player);
            SPlayer::SRelayed& relayed = player.RelayedFrom[entry->Player];
            relayed.Time = now;
            // `BuildSendList` skips a sender until its latest record has a time other than this
            // one. The entry and its records exist, because only senders with records get into the
            // list.
            relayed.RecordTime = m_Players[entry->Player]->Records.back().Time;
        }
        if (form->Records.empty()) break;
        sent += form->Records.size() + kHeaderSize;
        forms.push_back(form);
    }
    if (sent == 0) return 0;
    // All bookkeeping is done before the first message goes out. Sending can disconnect players,
    // and `player` would dangle if `ForgetPlayer` ran for this receiver.
    player.LastSend = now;
    player.LastBytes = u32(sent);
    for (const auto& form : forms) m_Session.Server->SendForm(*client, *form);
    return sent;
}

std::vector<CGameInputRelay::SEntry> CGameInputRelay::BuildSendList(const CGameNetPlayerInfo& receiver, u32 now)
{
    const SNetUpdateRateSet& rates = g_NetUpdateRates.Active;
    // Distances are measured from the player on the receiver's screen, which for a spectator is
    // the watched one. If there is no such player or input source, everybody counts as being in
    // band 0.
    const CGameNetPlayerInfo* const viewer =
        IsWatching(receiver) ? FindPlayerInfoById(m_Session, receiver.SpectatorTargetId) : &receiver;
    const CGameInputSource* const view = viewer ? SourceOf(*viewer) : nullptr;
    const GmVec3 position = view ? view->GetPosition() : GmVec3();

    std::vector<SEntry> entries;
    SPlayer& player = PlayerOf(receiver);
    for (const auto& other : m_Session.PlayerInfos) {
        const SPlayer* const sender = m_Players[other->GetPlayerId()].get();
        if (other.Get() == &receiver || other->IsInactive || !sender || sender->Records.empty()) continue;
        SPlayer::SRelayed& relayed = player.RelayedFrom[other->GetPlayerId()];
        if (sender->Records.back().Time == relayed.RecordTime || now < relayed.Time) continue;
        u32 distanceBand = 0;
        if (const CGameInputSource* const source = view ? SourceOf(*other) : nullptr)
            distanceBand = rates.GetBand(SquaredLength(source->GetPosition() - position));
        const u32 age = now - relayed.Time, period = rates.Period[distanceBand];
        if (relayed.Lateness + age < period) continue;
        // Carries the surplus over, so that the average interval stays near the period. With a
        // period of 100, a lateness of 40 and an age of 70, the record is due and 10 remain, so
        // the next one is due after 90 ms.
        relayed.Lateness = (relayed.Lateness + age) % period;
        entries.push_back({ other->GetPlayerId(), (period + age) / rates.UrgencyDivisor[distanceBand], distanceBand });
    }
    // `SendTo` may stop before the end of the list, so the order decides who has to wait. On equal
    // urgency, nearer players go first.
    std::ranges::stable_sort(entries, [](const SEntry& a, const SEntry& b) {
        return a.Urgency != b.Urgency ? a.Urgency > b.Urgency : a.DistanceBand < b.DistanceBand;
    });
    return entries;
}

// Receiving records

void CGameInputRelay::Receive(const CGameNetFormPlaygroundSync& form, u8 sender)
{
    const u32 now = GameTime();
    // Comparing first keeps the unsigned difference from wrapping for messages from the past,
    // which are accepted.
    if (!m_Command || (form.Time > now && form.Time - now > kMaxAhead)) return;
    const size_t headerSize = CGameNetFormPlaygroundSync::kRecordHeader;
    const size_t size = CGameNetFormPlaygroundSync::s_RecordSize + headerSize;
    if (form.Records.size() % size != 0) return; // the size of records has changed since the message came
    for (std::span<const u8> rest = form.Records; rest.size() >= size; rest = rest.subspan(size)) {
        // A client may only deliver its own records, while the server's messages hold those of
        // many players.
        if (rest[0] != sender && sender != CGameNetForm::kServer) continue;
        const CGameNetPlayerInfo* const player = FindPlayerInfoById(m_Session, rest[0]);
        CGameInputSource* const source = player ? SourceOf(*player) : nullptr;
        if (!source) continue;
        // Reverses `WriteRecord`: the bytes D7 and 7F give 32727, which is 40 ms before the time
        // of the message.
        const u32 time = form.Time + (rest[1] | rest[2] << 8) - kTimeOffset;
        const std::span<const u8> bytes = rest.subspan(headerSize, size - headerSize);
        // Drops later records from the future, because the sender's clock was set back after them.
        PlayerOf(*player).Trim(0, std::max(time, now) + 1, 0);
        // A second record for the same time replaces the first and counts as not applied, but
        // `LastApplied` still keeps it from being replayed twice.
        PlayerOf(*player).GetRecord(time) = { .Time = time, .Arrival = now, .Bytes = { bytes.begin(), bytes.end() } };
        OnRecordArrived(*source, time, bytes);
    }
}

void CGameInputRelay::OnRecordArrived(CGameInputSource& source, u32 time, std::span<const u8> record)
{
    source.OnRecordArrived(time, record);
}

void CGameInputRelay::ReplayRecord(CGameInputSource& source, u32 time, std::span<const u8> record)
{
    source.ReplayRecord(time, record);
}

void CGameInputRelay::ApplyPendingRecords(u32 now)
{
    for (const auto& info : m_Session.PlayerInfos) {
        SPlayer* const player = m_Players[info->GetPlayerId()].get();
        // The input of the local player comes from its own source and must not be replayed from
        // records.
        if (!player || info->PlayerType != CGameNetPlayerInfo::EPlayerType::Net) continue;
        CGameInputSource* const source = SourceOf(*info);
        for (SRecord& record : player->Records) {
            if (record.Time > now) break;
            // Marks the record even if it is then skipped. After a replay of the record for 500,
            // one for 450 that arrives late is not replayed, so a source never goes back in time.
            if (std::exchange(record.IsApplied, true) || record.Time <= player->LastApplied || !source) continue;
            player->LastApplied = record.Time;
            ReplayRecord(*source, record.Time, record.Bytes);
        }
        // a server keeps the latest record, because it still has to pass that on
        player->Trim(now, now + kMaxAhead, m_Session.IsServer);
    }
}
