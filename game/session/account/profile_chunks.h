#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/online/online_profile.h"

#include <functional>

class CGamePlayerProfile;

// Updates the parts of a profile that belong to the title `gameName`, or to no title if `gameName` is empty. `online`
// tells what the master server has. An online part replaces the local one if the online part is newer, or if the local
// one is not synchronized. Parts that were deleted online are removed here. Other parts that differ are marked, to be
// uploaded.
CMwRoutine SynchronizeProfileChunks(CMwNodRef<CGamePlayerProfile> profile, CFastString gameName,
                                    std::vector<SProfileChunkInfo> online, std::function<bool()> isCancelled = {});

// Removes the parts of the profile that belong to titles which were replaced by a version in which players begin anew.
// The parts of a title that is only missing stay, here and online.
void CleanTitleProfileChunks(CGamePlayerProfile& profile);
