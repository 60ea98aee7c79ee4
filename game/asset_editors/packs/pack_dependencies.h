#pragma once

#include "core/commands/routine.h"
#include "plug/container/file_pack.h"

class CGameCtnApp;

// What the files of a pack depend on.
struct SPackDependencies {
    std::vector<CMwNodRef<CSystemFid>> Files;   // the user's files that the pack needs, besides its own
    CPlugFilePack::SIncludedPacksHeaders Packs; // the packs from which `Files` or the files of the pack come
    // False if something is missing. A block or item that came with a map counts as missing unless the user's folder
    // has the same file at the same path.
    bool AreAllThere = true;
};
// `files` are those of a new pack. `formerVersion` is the pack that it replaces, or null. If files come from
// `formerVersion`, the returned `Packs` list the packs from which it took files, instead of `formerVersion` itself.
CMwRoutineOf<SPackDependencies> ComputeDependencies(CMwNodRef<CGameCtnApp> app,
                                                    std::vector<CMwNodRef<CSystemFid>> files,
                                                    CMwNodRef<CSystemFid> formerVersion);
