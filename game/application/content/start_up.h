#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

#include <span>

class CGameCtnApp;
class CSystemFid;

// Loads what is needed before a profile is chosen: the avatars and countries that a profile may name.
CMwRoutine LoadStartUpData(CMwNodRef<CGameCtnApp> app);

// The steps after a profile has been chosen. A wait message names each of them. InstallPacksAfterProfiles reads the
// countries again and updates the cache of the user's files. ScanContent then fills the lists of content, one step in
// each frame.
CMwRoutine InstallPacksAfterProfiles(CMwNodRef<CGameCtnApp> app);
CMwRoutine ScanContent(CMwNodRef<CGameCtnApp> app);

// Adds files to the lists from which the player chooses. Call it when a title or another pack has brought them.
void AddContent(CGameCtnApp& app, std::span<CSystemFid* const> files);
// Removes the maps and articles of these files from the lists. While a title is loaded, its pack hides files of the
// user that lie at the same places. Call this function when files get hidden, and again when the title is unloaded and
// they come back, because the lists may still describe the title's versions of them.
void WithdrawContent(CGameCtnApp& app, std::span<CSystemFid* const> files);
// Removes maps, replays, articles and campaigns from the game's lists if their files are gone. Call ScanUserMedia
// afterwards, as soon as the files that replace the old ones are there.
void DropGoneContent(CGameCtnApp& app);
