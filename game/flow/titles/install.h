#pragma once

#include "game/application/drova_sphere.h"

// What a title is made of comes among the files of the game. Before that, its pack: the player's station says which one
// he has chosen, on whatever machine that was. The title is another one afterwards when that had to be fetched.

struct STitleFiles {
    bool AreInstalled = false;
    std::vector<CMwNodRef<CSystemFid>> Files = {};
};
// Where the master server doesn't answer, it is not asked for a newer one.
CMwRoutineOf<STitleFiles> UpdateAndInstallFilesForTitle(CGameDrovaSphere& app, CGameDrovaSphere::FTitle& title,
                                                        bool isSilent, bool asksForNewer = true);
CMwRoutine FetchTitlesOfStations(CGameDrovaSphere& app);                    // that are not here at all
void RegisterFilesOfTitle(CGameDrovaSphere& app, const STitleFiles& files); // in the lists of maps, replays and blocks

// Fetches the title's pack if its author has published a newer one on another computer. Returns false if that could not
// be fetched, or if the master server does not tell which one is the last.
CMwRoutineOf<bool> FetchPackOfOtherComputer(CGameDrovaSphere& app, CMwId title);
