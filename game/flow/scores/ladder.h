#pragma once

#include "platform/types.h"

class CGameLadderScores;

// Updates the player's ladder record and rank by the ladder points that the master server has given. Returns how many
// places the player has gained. If the rankings give no place for these points, the player keeps the former rank,
// unless `canLoseRank` is set.
u32 UpdateLadderPlayerScores(CGameLadderScores& scores, bool canLoseRank);
