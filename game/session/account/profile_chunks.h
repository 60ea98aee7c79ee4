#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/online/online_profile.h"

#include <functional>

class CGamePlayerProfile;

// Brings the parts of a profile that belong to a title, or to none, to the same state here and on the master server.
// `online` tells what the master server has. Of each part the newer one wins. What the player has changed since is
// marked, to be uploaded.
CMwRoutine SynchronizeProfileChunks(CMwNodRef<CGamePlayerProfile> profile, CFastString gameName,
                                    std::vector<SProfileChunkInfo> online, std::function<bool()> isCancelled = {});

// Removes the parts of titles whose station has been given a later version that begins anew. What the player has
// reached in a title that is only missing stays, here and online.
void CleanTitleProfileChunks(CGamePlayerProfile& profile);
