#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// What is asked before a map is made or edited.

CMwRoutineOf<bool> AskChallengePassword(CGameCtnApp& app,
                                        CMwNodRef<CGameCtnChallenge> map); // true: it was the right one
CMwRoutineOf<CMwNodRef<CGameCtnChapter>> ChooseCollectionForNewChallenge(CGameCtnApp& app); // null: cancelled
// With which editor the map that is selected in the menus: the application keeps the choice. False: cancelled.
CMwRoutineOf<bool> ChooseEditorForChallenge(CGameCtnApp& app);
CMwRoutineOf<bool> ChooseChallengeMood(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map); // false: cancelled
