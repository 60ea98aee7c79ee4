#pragma once

#include "game/application/drova_sphere.h"

// Installing the files of a title. The title's pack comes first: the player's station for the title tells which pack
// the player has chosen, maybe on another computer. If this pack had to be fetched, `title` becomes the title that it
// holds.

struct STitleFiles {
    bool AreInstalled = false;
    std::vector<CMwNodRef<CSystemFid>> Files = {};
};
// Without `asksForNewer`, the master server is not asked for a newer pack, because the player did not want to wait for
// its answer.
CMwRoutineOf<STitleFiles> UpdateAndInstallFilesForTitle(CGameDrovaSphere& app, CGameDrovaSphere::FTitle& title,
                                                        bool isSilent, bool asksForNewer = true);
// Fetches the titles in the player's stations that are stored online, but missing on this computer.
CMwRoutine FetchTitlesOfStations(CGameDrovaSphere& app);
// adds the files to the lists from which the player chooses, such as those of maps and blocks
void AddTitleContentToLists(CGameDrovaSphere& app, const STitleFiles& files);

// Fetches the title's pack if its author has published a newer one on another computer. Returns false if the newer pack
// could not be fetched, or if the author is online, but the master server does not tell which pack is the last one.
// After the author has cancelled, the master server's LastError is kNetCancelled.
CMwRoutineOf<bool> EnsureNewestTitlePack(CGameDrovaSphere& app, CMwId title);
