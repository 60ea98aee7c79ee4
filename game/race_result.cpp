/*
 * Saves and loads the outcome of a run with the same code for both directions. Archive chooses a
 * version when writing, follows the stored one when reading, and hands over to the plain or the
 * compact form. The compact form keeps score and counts in 16 bits and rebuilds the checkpoint
 * times backwards from the race time.
 */
#include "game/race_result.h"

#include "core/archive_fields.h"

constexpr u32 kMaxCheckpoints = 10000, kMaxGap = 24 * 60 * 60 * 1000;
constexpr u16 kUnknownRespawns = 0xFFFF;
enum EVersion : u32 { kPlain, kCompact };

void SGameCtnGhostRaceResult::Reset()
{
    RaceTime = NbRespawns = kUnknown;
    StuntsScore = 0;
    CheckpointTimes.clear();
}

bool SGameCtnGhostRaceResult::FitsCompactForm() const
{
    // The subtraction is unsigned: 20 after 30 gives 4294967286, which rules the compact form out.
    for (size_t i = 1; i < CheckpointTimes.size(); ++i)
        if (CheckpointTimes[i] - CheckpointTimes[i - 1] > kMaxGap) return false;
    return StuntsScore <= 0xFFFF && (NbRespawns == kUnknown || NbRespawns < kUnknownRespawns) &&
           CheckpointTimes.size() <= kMaxCheckpoints;
}

void SGameCtnGhostRaceResult::Archive(CClassicArchive& archive)
{
    u32 version = !archive.IsWriting || FitsCompactForm() ? kCompact : kPlain;
    if (!CheckChunkVersion(archive, &version)) return;
    version == kPlain ? ArchivePlain(archive) : ArchiveCompact(archive);
}

void SGameCtnGhostRaceResult::ArchivePlain(CClassicArchive& archive)
{
    DoFields(archive, RaceTime, StuntsScore, NbRespawns);
    archive.DoArray(&CheckpointTimes);
}

// The times are stored as gaps: first the one between the last checkpoint and the end of the race, and so on, back to
// the first checkpoint.
void SGameCtnGhostRaceResult::ArchiveCompact(CClassicArchive& archive)
{
    // Works on a copy, so an exception halfway leaves this object as it was.
    SGameCtnGhostRaceResult result = *this;
    u16 score = u16(StuntsScore), respawns = u16(NbRespawns), count = u16(CheckpointTimes.size());
    DoFields(archive, result.RaceTime, score, respawns, count);
    if (count > kMaxCheckpoints) archive.ThrowCorrupted("race result");
    result.StuntsScore = score;
    result.NbRespawns = respawns == kUnknownRespawns ? kUnknown : respawns;
    result.CheckpointTimes.resize(count);

    u32 later = result.RaceTime ? result.RaceTime : kUnknown;
    for (u32 i = count; i-- > 0;) {
        u32 gap = later - result.CheckpointTimes[i];
        archive.DoNat32(&gap);
        // The gap before the end of the race is exempt: with race time 0 and a last checkpoint at
        // 20, it is 4294967275.
        if (i + 1u < count && gap > kMaxGap) archive.ThrowCorrupted("race result");
        later = result.CheckpointTimes[i] = later - gap;
    }
    *this = std::move(result);
}
