#pragma once

#include "core/buffer.h"

class CClassicArchive;

// How a recorded run went. Times are in milliseconds.
struct SGameCtnGhostRaceResult {
    static constexpr u32 kUnknown = 0xFFFFFFFF;

    void Reset();
    void Archive(CClassicArchive& archive); // writes the compact form if it can hold all values
    bool operator==(const SGameCtnGhostRaceResult&) const = default;

    u32 RaceTime = kUnknown; // `kUnknown` if the run has no time
    u32 StuntsScore = 0;
    u32 NbRespawns = kUnknown;
    CFastBuffer<u32> CheckpointTimes; // in ms, ascending; the finish counts as one

private:
    bool FitsCompactForm() const;
    void ArchivePlain(CClassicArchive& archive);
    void ArchiveCompact(CClassicArchive& archive);
};
