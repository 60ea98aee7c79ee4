#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// Questions that are asked before an editor opens.

// Asks the player for the password of the map. Returns true if it was right.
CMwRoutineOf<bool> AskChallengePassword(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map);
CMwRoutineOf<CMwNodRef<CGameCtnChapter>> ChooseCollectionForNewChallenge(CGameCtnApp& app); // null: cancelled
// Asks with which editor to edit the map that is selected in the menus, if the map was made with the simple editor. All
// other maps get the advanced editor. The application keeps the choice. Returns false if the player cancels.
CMwRoutineOf<bool> ChooseEditorForChallenge(CGameCtnApp& app);
CMwRoutineOf<bool> ChooseChallengeMood(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map); // false: cancelled
