#include "core/class_registry.h"
#include "core/log.h"
#include "game/profile/chunk.h"
#include "game/scores/zone_scores.h"

#include <cstdlib>

// Reads a chunk of a profile, in the form of the master server or in that of the profile's file, or else a file of
// scores. A chunk that was read must stay the same when it is written and read again.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static const std::vector<const CMwClassInfo*> s_Classes =
        CollectCreatableClasses(CGamePlayerProfileChunk::ClassInfo);
    const CLogCapture quiet;
    if (size == 0) return 0;
    const std::span<const u8> rest(data + 1, size - 1);
    using EFile = CGameZoneScoresList::EFile;
    if (data[0] >= 0xF0) {
        CGameZoneScoresList list;
        for (const EFile kind : { EFile::Ladder, EFile::General, EFile::Campaign })
            if (!list.ReadFile(kind, rest, {}) && !list.Zones.empty() && kind == EFile::Ladder) std::abort();
        for (SGameZoneScores& zone : list.Zones)
            for (const auto& each : zone.Curves) each.Curve.RankForPoints(1000);
        return 0;
    }
    const CMwNodRef<CGamePlayerProfileChunk> chunk(
        static_cast<CGamePlayerProfileChunk*>(s_Classes[data[0] % s_Classes.size()]->Factory()));
    chunk->Buffer.assign(rest.begin(), rest.end());
    chunk->IsOnlineSave = data[0] & 0x80;
    if (!chunk->LoadFromBuffer(false) || !chunk->SaveToBuffer()) return 0;
    const std::vector<u8> saved = chunk->Buffer;
    if (!chunk->LoadFromBuffer(false) || !chunk->SaveToBuffer() || chunk->Buffer != saved) std::abort();
    return 0;
}
