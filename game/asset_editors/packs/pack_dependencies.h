#pragma once

#include "core/commands/routine.h"
#include "plug/container/file_pack.h"

class CGameCtnApp;

// What the files of a pack need besides.
struct SPackDependencies {
    std::vector<CMwNodRef<CSystemFid>> Files;   // of the user, without those that were asked about
    CPlugFilePack::SIncludedPacksHeaders Packs; // that any of these files come from
    bool AreAllThere = true; // not what a map has from a server: the user has other things at their places, or none
};
// The former version of the pack is none of these, but what that took from others still comes from them.
CMwRoutineOf<SPackDependencies> ComputeDependencies(CMwNodRef<CGameCtnApp> app,
                                                    std::vector<CMwNodRef<CSystemFid>> files,
                                                    CMwNodRef<CSystemFid> formerVersion);
