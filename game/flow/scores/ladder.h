#pragma once

#include "platform/types.h"

class CGameLadderScores;

// The player's ladder record and his rank follow the ladder points that the master server has given him. Returns how
// many places he has gained. A rank that is lost counts only when it may be.
u32 UpdateLadderPlayerScores(CGameLadderScores& scores, bool canLoseRank);
