/*
 * Registers the class and its single chunk, which stores the clip list as a count followed by one
 * file reference per clip.
 */
#include "game/podium_info.h"

#include "core/chunk_rows.h"

MW_CLASS_TABLE(CGamePodiumInfo) = {
    .ClassId = 0x03168000,
    .Factory = MwNew<CGamePodiumInfo>,
    .Members = {
        NODE(MediaClipFids, CSystemFid),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            archive.DoCount(&it.MediaClipFids, 4);
            for (CMwNodRef<CSystemFid>& fid : it.MediaClipFids) archive.DoFid(&fid);
        })},
    },
};
