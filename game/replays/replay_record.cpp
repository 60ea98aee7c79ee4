/*
 * Records players into ghosts, archives them with their map and clip, and answers questions about
 * the result, such as the best time. m_RecordStartTime governs recording: while it differs from
 * kNone, a recording is running and another cannot start. On reading, chunks of old formats leave
 * their inputs and a request to fill the clip in members, which OnArchiveRead settles once the
 * ghosts are there. Questions about times, scores and formats go through GetGhosts, so they also
 * work for a replay whose ghosts exist in its clip alone.
 */
#include "game/replays/replay_record.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/skip_nod_list.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/map/cut_scene.h"
#include "game/map/document/challenge.h"
#include "game/map/document/live_nods.h"
#include "game/map/lists/replay_summary.h"
#include "game/players/avatar.h"
#include "game/players/player.h"
#include "game/replays/old_records.h"
#include "input/replay.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// Fills the summary in the file's header. Without a best ghost, the time and the player keep their
// defaults.
static SGameCtnReplaySummary MakeSummary(const CGameCtnReplayRecord& replay)
{
    SGameCtnReplaySummary summary;
    summary.ReplayFormat = replay.GetReplayFormat();
    summary.Map = replay.Map.GetSummary().Identifier;
    summary.TitleId = replay.TitleId;
    if (const CGameCtnGhost* const best = replay.GetBestGhost()) {
        summary.BestTime = best->Result.RaceTime;
        summary.PlayerNickname = best->Driver.Nickname;
        summary.PlayerLogin = best->Driver.Login;
    }
    return summary;
}

static CFastString MakeXmlSummary(const CGameCtnReplayRecord& replay)
{
    // Ids are free text, so characters with a meaning in XML have to be encoded before they go
    // into an attribute.
    const auto encode = [](const CMwId& id) {
        CFastString text;
        XmlAppendEncoded(text, id.GetText());
        return text;
    };
    const CReplayMap::SSummary map = replay.Map.GetSummary();
    const CGameCtnGhost* const best = replay.GetBestGhost();
    // Either value can be kNone, which %d prints as -1.
    const auto [time, respawns] = replay.GetBestTimeAndRespawns();
    // Exactly one ghost, and one with recorded inputs, is needed for a run that can be validated.
    const bool isValidable = replay.Ghosts.size() == 1 && replay.Ghosts[0]->Events.Duration != 0;
    return Format("<header type=\"replay\" exever=\"%s\" exebuild=\"%s\" title=\"%s\"><map uid=\"%s\"/>"
                  "<times best=\"%d\" respawns=\"%d\" stuntscore=\"%d\" validable=\"%d\"/>"
                  "<checkpoints cur=\"%d\" onelap=\"%d\"/></header>",
                  CSystemEngine::s_Version.c_str(), CSystemEngine::kBuildDate, encode(replay.TitleId).c_str(),
                  encode(map.Identifier.Id).c_str(), time, respawns, replay.GetBestStuntsScore(), isValidable,
                  best ? u32(best->Result.CheckpointTimes.size()) : 0, map.NbCheckpoints);
}

// Archives the ghosts. The number and the list of pairs that follow them are no longer used.
static void DoGhosts(CClassicArchive& archive, CFastBuffer<CMwNodRef<CGameCtnGhost>>& ghosts)
{
    constexpr u32 kPair = 8;
    DoNodListWithoutNulls(archive, ghosts);
    // A file may list the same ghost more than once; just one mention of it is kept.
    if (!archive.IsWriting) DropRepeated(ghosts);
    DoFields(archive, u32());
    // When writing, a zero takes the place of the pairs. When reading, the pairs of old files are
    // skipped, 8 bytes each.
    archive.IsWriting ? DoFields(archive, u32()) : SkipOldRecords(archive, kPair);
}

// clang-format off
MW_CLASS_TABLE(CGameCtnReplayRecord) = {
    .ClassId = 0x03093000,
    .Factory = MwNew<CGameCtnReplayRecord>,
    .Members = {
        NODE(Clip, CGameCtnMediaClip),
        NODE(Ghosts, CGameCtnGhost, .Access = kRead),
        VALUE(CGameCtnChallenge*, Challenge, GET(GetChallenge), SET(SetChallenge)),
        VALUE(u32, Duration, .Access = kRead, GET(GetDuration)),
        ACTION(StopRecord),
        FIELD(HumanTimeToGameTimeFunc),
    },
    .Chunks = {
        {0x001, kReadOnly, RUNS(it.ReadGhosts(archive, 0))},
        {0x002, kSaved, RUNS(it.Map.Archive(archive, it.IsValidationReplay()))},
        {0x003, kReadOnly, RUNS(it.ReadOldInputEvents(archive, true))},
        {0x004, kReadOnly, RUNS(it.ReadGhosts(archive, ReadField<u32>(archive)))},
        {0x005, kReadOnly, RUNS(SkipOldRecords(archive, 68))},
        {0x006, kReadOnly | kSkippable, RUNS(DoFields(archive, it.GetOldInputEvents().Version), SkipOldRecords(archive, 72))},
        {0x007, kSaved | kSkippable, STORES(it.ReservedWord)},
        {0x008, kReadOnly | kSkippable, RUNS(DoFields(archive, it.GetOldInputEvents().Version), SkipOldRecords(archive, 72))},
        {0x009, kReadOnly, RUNS(SkipOldRecords(archive, sizeof(float)))},
        {0x00A, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x00B, kReadOnly, STORES(it.HumanTimeToGameTimeFunc)},
        {0x00C, kReadOnly, RUNS(DoFields(archive, it.Clip); it.m_MustAddGhostsToClip = true)},
        {0x00D, kReadOnly, RUNS(it.ReadOldInputEvents(archive, false))},
        {0x00E, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x00F, kReadOnly | kSkippable, RUNS(it.GetOldInputEvents().ArchiveProgram(archive))},
        {0x010, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x011, kReadOnly},
        {0x012, kReadOnly, STORES(u32(), std::array<u8, 16>())},
        {0x013, kReadOnly | kSkippable, RUNS(SkipOldRecords(archive, 72))},
        {0x014, kSaved, RUNS(DoGhosts(archive, it.Ghosts))},
        {0x015, kSaved, STORES(it.Clip)},
        // this chunk and the next one held recordings of bullets and characters
        {0x016, kReadOnly, RUNS(DoUnusedNods(archive, 2))},
        {0x017, kReadOnly | kSkippable},
        {0x018, kSaved | kSkippable, STORES(it.TitleId, it.Author)},
    },
    .HeaderChunks = {
        {0x000, kSaved, RUNS(MakeSummary(it).Archive(archive))},
        {0x001, kSaved, STORES(MakeXmlSummary(it))},
        {0x002, kSaved, STORES(u32(1), it.Author)},
    },
};
// clang-format on

SGhostInputEvents& CGameCtnReplayRecord::GetOldInputEvents()
{
    // Made on first use, because several old chunks each fill in a part of the same events, and
    // newer files have none of these chunks.
    if (!m_OldInputEvents) m_OldInputEvents = std::make_shared<SGhostInputEvents>();
    return *m_OldInputEvents;
}

// Old chunks keep the format beside the ghosts, or not at all, in which case the table passes 0.
// It is copied to each ghost, where GetReplayFormat looks for it.
void CGameCtnReplayRecord::ReadGhosts(CClassicArchive& archive, u32 format)
{
    DoGhosts(archive, Ghosts);
    for (const auto& ghost : Ghosts) ghost->GhostFormat = format;
}

void CGameCtnReplayRecord::ReadOldInputEvents(CClassicArchive& archive, bool isOldest)
{
    SGhostInputEvents& events = GetOldInputEvents();
    DoFields(archive, events.Duration);
    // A duration of 0 means that no events follow in the file, so reading on would take bytes of
    // the next field.
    if (events.Duration == 0) return;
    // The states of the oldest chunk are passed over, and just their duration is kept.
    isOldest ? SkipLegacyInputStates(archive) : DoFields(archive, events.Store);
}

// Finishes what the chunks could not do on their own, since it needs the ghosts and the clip
// together. Both members are emptied on the way, so a later read does not apply them again.
void CGameCtnReplayRecord::OnArchiveRead()
{
    // The old events belonged to the replay as a whole. They can be given to a ghost just when
    // there is no doubt which one drove them.
    if (const auto events = std::exchange(m_OldInputEvents, {}); events && Ghosts.size() == 1)
        Ghosts[0]->Events.CopyFrom(*events);
    if (std::exchange(m_MustAddGhostsToClip, false)) AddGhostsToClip();
}

void CGameCtnReplayRecord::AddGhostsToClip()
{
    if (Clip) GetCutScene()->AddGhosts(Ghosts);
}

// The callers here make sure that Clip is set before they use the result.
CGameMapCutScene* CGameCtnReplayRecord::GetCutScene() const { return static_cast<CGameMapCutScene*>(Clip.Nod()); }

// Returns the next moment at which ghosts take a sample. Those of the present frame have been taken already.
static u32 GetNextSampleTime()
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    // The added 1 ms moves past the present moment: at clock 100, with a sample each 100 ms, the
    // result is 200 and not 100.
    return core ? core->RoundUpToPeriod(1, core->GetGameTime() + 1) : CGameCtnReplayRecord::kNone;
}

// Prepares a recording without creating ghosts. The ghosts of an earlier recording are dropped
// here, not when that recording stops, so they can be used until the next one begins. During a
// recording the call does nothing.
void CGameCtnReplayRecord::SetupRecording(CGameCtnChallenge* map, u32 startTime)
{
    if (m_RecordStartTime != kNone) return;
    Map.Set(map);
    Ghosts.clear();
    m_RecordStartTime = startTime != kNone ? startTime : GetNextSampleTime();
}

void CGameCtnReplayRecord::StartRecord(CGameCtnChallenge* map, std::span<CGamePlayer* const> players, u32 startTime,
                                       bool onlyHumans)
{
    // Tested here as well, because SetupRecording does not report that it did nothing. Without
    // this line, a second call would add further ghosts to the running recording.
    if (m_RecordStartTime != kNone) return;
    SetupRecording(map, startTime);
    for (CGamePlayer* const player : players) {
        const CGamePlayerInfo* const info = player->GetUser();
        // A player without a user, a part in the race or a Mobil gets no ghost.
        if (!info || !player->IsParticipating() || !player->Mobil) continue;
        if (onlyHumans && info->PlayerType != CGameNetPlayerInfo::EPlayerType::Human) continue;
        // The empty vehicle makes the ghost take that of the map, which SetupRecording has set by
        // now. The ghosts share one start time, so their samples can be compared.
        CreatePlayerGhost(info, {}).StartRecord(player, m_RecordStartTime);
    }
}

// Setting the start time back to kNone is what allows the next recording. The ghosts stay in the
// replay.
void CGameCtnReplayRecord::StopRecord()
{
    for (const auto& ghost : Ghosts) ghost->StopRecord();
    m_RecordStartTime = kNone;
}

// Starts the same ghosts over at the next sample time. The map and the choice of players remain,
// and without a running recording nothing happens.
void CGameCtnReplayRecord::RestartRecord()
{
    if (m_RecordStartTime == kNone) return;
    m_RecordStartTime = GetNextSampleTime();
    for (const auto& ghost : Ghosts) ghost->RestartRecording(m_RecordStartTime);
}

// Adds a ghost and describes its driver as far as `info` is given. The replay owns the ghost, so
// the reference is good for as long as the ghost stays in Ghosts.
CGameCtnGhost& CGameCtnReplayRecord::CreatePlayerGhost(const CGamePlayerInfo* info, const SGameCtnIdentifier& vehicle)
{
    CGameCtnGhost& ghost = *Ghosts.emplace_back(new CGameCtnGhost);
    const CGameCtnChallenge* const map = GetChallenge();
    SGhostDriver& driver = ghost.Driver;
    // A vehicle with an Id wins. Otherwise the map decides, and without a map the ghost keeps the
    // vehicle it was given.
    driver.Vehicle = vehicle.Id.IsAssigned() || !map ? vehicle : map->GetEffectiveVehicle();
    if (info) {
        driver.Nickname = info->Name;
        if (info->Avatar) driver.AvatarName = info->Avatar->GetPackName();
        driver.Login = info->GetLogin();
        driver.MobilId = info->GetId();
        driver.LightTrailColor = info->GetLightTrailColor();
        ghost.GhostKind = info->GetPlayerId();
        std::vector<CSystemPackDesc*> skins;
        // The skins depend on the vehicle, so driver.Vehicle has to be settled first.
        info->CollectSkinPacks(skins, driver.Vehicle);
        // Skins beyond the limit are dropped from the end of the list.
        if (skins.size() > SGhostDriver::kMaxSkins) skins.resize(SGhostDriver::kMaxSkins);
        driver.Skins.assign(skins.begin(), skins.end());
    }
    ghost.ComputeGhostUid();
    return ghost;
}

// Gives the first ghost with this login, or null. It searches Ghosts and not the clip.
CGameCtnGhost* CGameCtnReplayRecord::FindGhostByLogin(std::string_view login) const
{
    const auto found = std::ranges::find(Ghosts, login, [](const auto& ghost) { return ghost->Driver.Login; });
    return found == Ghosts.end() ? nullptr : found->Get();
}

// An index past the end is ignored.
void CGameCtnReplayRecord::RemoveGhostAt(u32 index)
{
    if (index < Ghosts.size()) Ghosts.erase(Ghosts.begin() + index);
}

// The clip is asked just when the replay has no ghosts of its own; the two are not mixed. The list
// is a copy, but its ghosts are shared with the replay.
std::vector<CMwNodRef<CGameCtnGhost>> CGameCtnReplayRecord::GetGhosts() const
{
    if (Ghosts.empty() && Clip) return GetCutScene()->GetGhosts();
    return { Ghosts.begin(), Ghosts.end() };
}

// The time at which the last ghost ends, counted from the start of the recording. Samples that
// begin at 2000 and last 30000 ms give 32000. Ghosts without samples are left out, and if no ghost
// has any, the result is 0.
u32 CGameCtnReplayRecord::GetDuration() const
{
    u32 duration = 0;
    for (const auto& ghost : GetGhosts())
        if (const SGhostSamples& samples = ghost->GetSamples(); samples.GetCount() != 0)
            duration = std::max(duration, samples.GetDuration() + samples.GetStartTime());
    return duration;
}

CGameCtnGhost* CGameCtnReplayRecord::GetBestGhost() const
{
    const auto ghosts = GetGhosts();
    // kNone is the highest u32, so a ghost without a race time loses to each ghost that has one.
    // Among equal times the first ghost wins.
    const auto best = std::ranges::min_element(ghosts, {}, [](const auto& ghost) { return ghost->Result.RaceTime; });
    if (best == ghosts.end()) return nullptr;
    const SGameCtnGhostRaceResult& result = (*best)->Result;
    // Without a finish, a known number of respawns is still enough to count as a result.
    return result.RaceTime == kNone && result.NbRespawns == kNone ? nullptr : best->Get();
}

CGameCtnReplayRecord::STimeAndRespawns CGameCtnReplayRecord::GetBestTimeAndRespawns() const
{
    const CGameCtnGhost* const best = GetBestGhost();
    if (!best) return { GetDuration(), kNone };
    const SGameCtnGhostRaceResult& result = best->Result;
    // Stands in for a missing race time: the length of the inputs if there are any, else that of
    // the samples.
    const u32 other = best->Events.Duration != 0 ? best->Events.Duration : GetDuration();
    return { result.RaceTime != kNone ? result.RaceTime : other, result.NbRespawns };
}

CGameCtnGhost* CGameCtnReplayRecord::GetBestStuntsGhost() const
{
    // `+ 1` turns a missing score (kNone) into 0, the lowest
    const auto score = [](const auto& ghost) { return ghost->Result.StuntsScore + 1; };
    const auto ghosts = GetGhosts();
    const auto best = std::ranges::max_element(ghosts, {}, score);
    // Since a missing score ranks lowest, finding one at the top means that no ghost has a score.
    return best == ghosts.end() || (*best)->Result.StuntsScore == kNone ? nullptr : best->Get();
}

// A missing score becomes 0 here; GetBestStuntsGhost tells the two cases apart.
u32 CGameCtnReplayRecord::GetBestStuntsScore() const
{
    const CGameCtnGhost* const best = GetBestStuntsGhost();
    return best ? best->Result.StuntsScore : 0;
}

u32 CGameCtnReplayRecord::GetReplayFormat() const
{
    const auto ghosts = GetGhosts();
    // A replay without ghosts counts as current. Otherwise the search starts at 0 and ends at the
    // newest format among the ghosts.
    u32 format = ghosts.empty() ? CGameCtnGhost::kCurrentFormat : 0;
    for (const auto& ghost : ghosts) format = std::max(format, ghost->GhostFormat);
    return format;
}

// Ghosts of formats 2 and 3 give kNone, while GetReplayFormat gives 3 for them. Without ghosts the
// result is the current format.
u32 CGameCtnReplayRecord::GetCommonGhostFormat() const
{
    const u32 format = GetReplayFormat();
    const bool isCommon =
        std::ranges::all_of(GetGhosts(), [=](const auto& ghost) { return ghost->GhostFormat == format; });
    return isCommon ? format : kNone;
}

// True for a lone ghost that has inputs but no samples. The map is then saved without its clips,
// and MergeReplays refuses the replay.
bool CGameCtnReplayRecord::IsValidationReplay() const { return Ghosts.size() == 1 && Ghosts[0]->IsEventsOnly(); }

bool CGameCtnReplayRecord::IsNothingToSave() const
{
    constexpr u32 kShortest = 5000;
    if (!GetChallenge()) return true;
    // One ghost that finished, or that lasted 5 s or more, makes the replay worth saving. A ghost
    // of 4999 ms without a race time does not, and neither does an empty list.
    return std::ranges::none_of(
        Ghosts, [](const auto& ghost) { return ghost->GetDuration() >= kShortest || ghost->Result.RaceTime != kNone; });
}

CMwNodRef<CGameCtnReplayRecord> CGameCtnReplayRecord::CreateValidationCopy()
{
    if (Ghosts.size() != 1) return nullptr;
    // Cloning through the archive gives the copy a ghost of its own, so clearing the samples below
    // leaves this replay as it was.
    const CMwNodRef<CGameCtnReplayRecord> copy = CloneNodViaArchive(*this);
    // The clone can fail or come back with other ghosts than expected, so it is tested before its
    // first ghost is used.
    if (!copy || copy->Ghosts.size() != 1) return nullptr;
    copy->Ghosts[0]->EditSamples().Clear();
    if (CGameCtnChallenge* const map = GetChallenge()) copy->Map.Set(map->CloneWithoutMedia().Get());
    return copy;
}

// Appends to the list and keeps what it held. A file used by both a ghost and the map can appear
// twice, as nothing is compared here.
void CGameCtnReplayRecord::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    for (const auto& ghost : Ghosts) ghost->CollectFileRefs(files);
    if (Clip) GetCutScene()->CollectFileRefs(files);
    if (const CGameCtnChallenge* const map = GetChallenge()) {
        const auto packs = map->CollectPacks();
        files.insert(files.end(), packs.begin(), packs.end());
    }
}
