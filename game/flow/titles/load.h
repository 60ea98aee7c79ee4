#pragma once

#include "game/application/drova_sphere.h"

// A title comes and goes. It is set up while nothing else is: the master server and the scores go by its name from then
// on. Then its files are installed, and it is the loaded one, with all that the application does differently for it.

using FTitle = CGameDrovaSphere::FTitle;

// False, after a message, when it cannot be played; then none is loaded. The title may be another one afterwards, of a
// newer pack.
CMwRoutineOf<bool> LoadAndSetupDrovaTitle(CGameDrovaSphere& app, FTitle& title);
CMwRoutine UnloadAndTeardownDrovaTitle(CGameDrovaSphere& app, bool scansMedia = true); // false: the caller will

CMwRoutineOf<bool> SetupDrovaTitle(CGameDrovaSphere& app, FTitle title, std::function<bool()> isCancelled = {});

void MakeTitleCurrent(CGameDrovaSphere& app, FTitle title); // in the place of the loaded one
void UnloadTitle(CGameDrovaSphere& app, bool scansMedia = true);
// In the place of the title's own, until the next title is set up. A file that is not there gives that back; one that
// holds something else changes nothing.
void SetStartupCampaign(CGameDrovaSphere& app, CSystemFid& file);
// What the user has besides is there to be built with and played, but marked as none of the title's.
void MarkArticles(const CGameDrovaSphere& app);
