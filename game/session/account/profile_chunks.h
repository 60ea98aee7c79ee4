#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/online/online_profile.h"

#include <functional>

class CGamePlayerProfile;

// The parts of a profile that belong to a title, or to none, become the same here and on the master server, which has
// told what it has. The newer one of each wins; what the player has done since is marked, to be uploaded.
CMwRoutine SynchronizeProfileChunks(CMwNodRef<CGamePlayerProfile> profile, CFastString gameName,
                                    std::vector<SProfileChunkInfo> online, std::function<bool()> isCancelled = {});

// Of titles whose station has been given a later version that begins anew. What he has reached in one that is only
// missing stays, here and online.
void CleanTitleProfileChunks(CGamePlayerProfile& profile);
