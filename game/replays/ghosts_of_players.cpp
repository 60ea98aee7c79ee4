/*
 * Splits the recording of a whole scene into one ghost per player and puts the ghosts into a
 * replay. A first pass over the frames creates a ghost for each player who appears as a character;
 * a second pass hands out the records of the frames by player id. CGhostWriter gathers them in a
 * pending frame per ghost, which WriteFrame turns into a sample and empties. Since the ghosts
 * exist before the first sample is written, they get samples at the same times, even while a
 * player is absent. The frames must be in the order of their times, because events are matched to
 * them by binary search.
 */
#include "game/replays/ghosts_of_players.h"

#include "game/players/player_info.h"
#include "game/replays/replay_record.h"

#include <algorithm>
#include <array>

namespace {

constexpr u32 kNone = 0xFFFFFFFF;

// Returns the events, each with the index of the frame that reports it. A frame reports the events since the frame
// before. Events without a time, or after the last frame, are left out.
std::vector<std::pair<size_t, const SSceneEvent*>> SortByFrames(const std::vector<SSceneEvent>& events,
                                                                const std::vector<SSceneRecording::SFrame>& frames)
{
    // The entries point into `events`, which must stay unchanged while the result is in use.
    std::vector<std::pair<size_t, const SSceneEvent*>> sorted;
    sorted.reserve(events.size());
    for (const SSceneEvent& event : events) {
        // Finds the first frame at or after the event: with frames at 100 and 150, events at 101
        // and 150 both go to the second one.
        const auto frame = std::ranges::lower_bound(frames, event.Time, {}, &SSceneRecording::SFrame::Time);
        if (event.Time != 0 && frame != frames.end()) sorted.emplace_back(frame - frames.begin(), &event);
    }
    // The sort is not stable, but the pairs compare their pointers next, and these follow the
    // order of the vector.
    std::ranges::sort(sorted); // events of the same frame keep their order
    return sorted;
}

// Gives each player's ghost its part of the recording.
class CGhostWriter {
public:
    // Keeps a reference, so `format` must outlive the writer.
    explicit CGhostWriter(const SGameGhostRecordFormat& format) : m_Format(format) { m_Places.fill(kNone); }

    void AddGhost(u8 player, CGameCtnGhost& ghost)
    {
        // Stores an index, which stays valid when m_Ghosts grows. A second call for the same
        // player would divert the records to the new entry, while the old one still got samples.
        m_Places[player] = u32(m_Ghosts.size());
        m_Ghosts.push_back({ &ghost, {} });
    }

    // T is also deduced from the function pointer, so callers put a + before their lambda to
    // convert it first. Records of a player without a ghost are dropped, such as bullets of
    // somebody who never appears as a character.
    template <class T> void Add(const T& record, std::vector<T>& (*listOf)(SGameGhostFrame&))
    {
        const u32 place = m_Places[GetRecordPlayer(record.Id)];
        if (place != kNone) listOf(m_Ghosts[place].Frame).push_back(record);
    }
    void WriteFrame(u32 time, u32 startTime)
    {
        // `time` must not be before `startTime`, or the unsigned difference below would wrap. With
        // a start at 1000, the frame of 1050 becomes the sample at 50.
        for (auto& [ghost, frame] : m_Ghosts) {
            frame.AddTime(-s32(startTime));
            // One buffer serves all samples, so it must be emptied and rewound, or a sample would
            // carry bytes of the one before.
            m_Sample.Bytes.clear();
            m_Sample.SetPosition(0);
            CClassicArchive archive(m_Sample, CClassicArchive::Writes);
            frame.Archive(archive, m_Format);
            ghost->AppendSample(time - startTime, m_Sample.Bytes);
            frame.Clear();
        }
    }

private:
    struct SEntry {
        CGameCtnGhost* Ghost;
        SGameGhostFrame Frame;
    };
    const SGameGhostRecordFormat& m_Format;
    std::array<u32, 256> m_Places; // by player id: the ghost's place in m_Ghosts, or kNone
    std::vector<SEntry> m_Ghosts;
    CClassicBufferMemory m_Sample;
};

void CopyRecords(const SSceneRecording& recording, u8 player, CGameCtnGhost& ghost)
{
    const auto copy = [player](const auto& records, auto add) {
        for (const auto& [owner, record] : records)
            if (owner == player) add(record);
    };
    copy(recording.AuxRecords, [&](const SGhostRecord& record) { ghost.AuxRecords.push_back(record); });
    copy(recording.AuxTextRecords, [&](const SGhostRecord& record) { ghost.AuxTextRecords.push_back(record); });
    // Assigns instead of appending: if a player has several extra blocks, the last one remains.
    copy(recording.ExtraBlocks, [&](const SGhostRecord& record) { ghost.ExtraBlock = record; });
}

// Reserves memory for `count` samples, each with one character and one event.
void ReserveSamples(SGhostSamples& samples, size_t count)
{
    // Only an estimate that saves regrowth; larger samples still fit, up to the limit of the data.
    constexpr size_t kUsualSize = sizeof(SSceneCharVisState) + sizeof(SSceneEvent);
    samples.Data.reserve(std::min<size_t>(count * kUsualSize, SGhostSamples::kMaxBytes));
    samples.Offsets.reserve(count);
    samples.Times.reserve(count);
}

void CreateGhost(u8 player, const SSceneRecording& recording, std::span<CGamePlayerInfo* const> players,
                 const SGameCtnIdentifier& vehicle, SGameGhostRecordFormat& format, CGameCtnReplayRecord& replay,
                 CGhostWriter& writer)
{
    // Holds the major version in the upper 16 bits and the minor one in the lower, as
    // SGhostSamples::GetPosition takes them apart.
    constexpr u32 kVersion = SGameGhostRecordFormat::kMajor << 16 | SGameGhostRecordFormat::kMinor, kPeriod = 50;
    // A player without an entry in `players` still gets a ghost, created with a null info.
    const auto info = std::ranges::find(players, player, &CGamePlayerInfo::GetPlayerId);
    CGameCtnGhost& ghost = replay.CreatePlayerGhost(info == players.end() ? nullptr : *info, vehicle);
    ghost.GhostKind = player;
    ghost.ClearForAppending(ClassIdOf<CSceneToyCharacter>, kVersion, kPeriod);
    format.WriteToGhost(ghost);
    ReserveSamples(ghost.EditSamples(), recording.Frames.size());
    CopyRecords(recording, player, ghost);
    writer.AddGhost(player, ghost);
}

} // namespace

void ConvertReplayToGhosts(const SSceneRecording& recording, std::span<CGamePlayerInfo* const> players,
                           const SGameCtnIdentifier& vehicle, std::span<const CMwId> bulletModels, u32 startTime,
                           CGameCtnReplayRecord& replay)
{
    const auto& frames = recording.Frames;
    // Returns before the ghosts are cleared, so a recording this short leaves the replay as it
    // was.
    if (frames.size() < 2) return;
    if (startTime == kNone) startTime = frames[0].Time;
    replay.Ghosts.clear();
    SGameGhostRecordFormat format;
    format.SetFromBulletModels(bulletModels);
    CGhostWriter writer(format);
    std::array<bool, 256> isSeen = {};
    // Looks at the frames before `startTime` too, so a player seen only there also gets a ghost,
    // whose samples hold no character.
    for (const auto& frame : frames)
        for (const auto& character : frame.Characters) {
            const u8 player = GetRecordPlayer(character.Id);
            if (!std::exchange(isSeen[player], true))
                CreateGhost(player, recording, players, vehicle, format, replay, writer);
        }

    constexpr auto kFrameOf = &std::pair<size_t, const SSceneEvent*>::first;
    const auto characterEvents = SortByFrames(recording.CharacterEvents, frames);
    const auto shotEvents = SortByFrames(recording.ShotEvents, frames);
    for (size_t i = 0; i < frames.size(); ++i) {
        const SSceneRecording::SFrame& frame = frames[i];
        // An event can be earlier than `startTime` and still be kept: with a start at 120 and
        // frames at 100 and 150, an event at 110 belongs to the frame of 150.
        if (frame.Time < startTime) continue;
        using SFrame = SGameGhostFrame;
        for (const auto& it : frame.Characters)
            writer.Add(
                it, +[](SFrame & to) -> auto& { return to.Characters; });
        for (const auto& it : frame.Guns)
            writer.Add(
                it, +[](SFrame & to) -> auto& { return to.Guns; });
        for (const auto& it : frame.Bullets)
            writer.Add(
                it, +[](SFrame & to) -> auto& { return to.Bullets; });
        // The events are sorted by frame index, which equal_range needs; a frame without events
        // gives an empty range.
        for (const auto& [frameIndex, it] : std::ranges::equal_range(characterEvents, i, {}, kFrameOf))
            writer.Add(
                *it, +[](SFrame & to) -> auto& { return to.CharacterEvents.Events; });
        for (const auto& [frameIndex, it] : std::ranges::equal_range(shotEvents, i, {}, kFrameOf))
            writer.Add(
                *it, +[](SFrame & to) -> auto& { return to.ShotEvents.Events; });
        writer.WriteFrame(frame.Time, startTime);
    }
}
