#pragma once

#include "game/application/drova_sphere.h"

// Loading and unloading titles. Before a title is loaded, the former one is unloaded. SetupDrovaTitle then sets the
// master server, the scores and the profiles to the new title. Next, the title's files are installed. At last,
// MakeTitleCurrent gives the application the title's core, environments, campaign, modes and music.

using FTitle = CGameDrovaSphere::FTitle;

// Loads a title. If another pack has taken the place of the title's pack, `title` becomes the title of the new pack. If
// the title cannot be played, tells the player and returns false. Then no title is loaded, not even the former one.
CMwRoutineOf<bool> LoadAndSetupDrovaTitle(CGameDrovaSphere& app, FTitle& title);
// without `scansMedia`, ScanUserMedia has to be called afterwards
CMwRoutine UnloadAndTeardownDrovaTitle(CGameDrovaSphere& app, bool scansMedia = true);

CMwRoutineOf<bool> SetupDrovaTitle(CGameDrovaSphere& app, FTitle titleToLoad, std::function<bool()> isCancelled = {});

// Makes `title`, whose files must be installed, the loaded title. With null, no title is loaded any more.
void MakeTitleCurrent(CGameDrovaSphere& app, FTitle title);
void UnloadTitle(CGameDrovaSphere& app, bool scansMedia = true);
// Puts the campaign of `file` in the place of the title's own, until the next title is set up. If the file does not
// exist, the title's own campaign comes back. If it holds something else, nothing changes.
void SetStartupCampaign(CGameDrovaSphere& app, CSystemFid& file);
// Marks the articles that come with the game or the title, or all articles if no title is loaded. The user's other
// articles can be built with and played, too, but lists show the word "Custom" beside items and macroblocks among them.
void MarkOfficialArticles(const CGameDrovaSphere& app);
