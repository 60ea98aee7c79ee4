#pragma once

#include "core/commands/routine.h"
#include "plug/container/file_pack.h"

class CGameCtnApp;

// What the files of a pack depend on.
struct SPackDependencies {
    std::vector<CMwNodRef<CSystemFid>> Files;   // the user's files that the pack needs, besides its own
    CPlugFilePack::SIncludedPacksHeaders Packs; // the packs from which `Files` or the files of the pack come
    // False if something is missing. Blocks and items that came with a map of another player count as missing, because
    // the user has other files at their places, or none.
    bool AreAllThere = true;
};
// The returned packs do not include `formerVersion`, but those from which `formerVersion` took files.
CMwRoutineOf<SPackDependencies> ComputeDependencies(CMwNodRef<CGameCtnApp> app,
                                                    std::vector<CMwNodRef<CSystemFid>> files,
                                                    CMwNodRef<CSystemFid> formerVersion);
