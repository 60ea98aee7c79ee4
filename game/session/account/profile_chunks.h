#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/online/online_profile.h"

#include <functional>

class CGamePlayerProfile;

// Updates the parts of a profile that belong to the title `gameName`, or to none if it is empty. `online` tells what
// the master server has. An online part takes the place of the one here if it is newer, or if the one here is not
// synchronized. Parts that were deleted online are removed here. Other parts that differ are marked, to be uploaded.
CMwRoutine SynchronizeProfileChunks(CMwNodRef<CGamePlayerProfile> profile, CFastString gameName,
                                    std::vector<SProfileChunkInfo> online, std::function<bool()> isCancelled = {});

// Removes from the profile what belongs to titles that were replaced by a version in which players begin anew. What
// belongs to a title that is only missing stays, here and online.
void CleanTitleProfileChunks(CGamePlayerProfile& profile);
