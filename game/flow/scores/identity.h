#pragma once

#include "core/text/text.h"

#include <vector>

class CGamePlayerOfficialScores;

// Where the player is ranked: in his own zone and those around it, from the outermost in, and in all outermost ones.
std::vector<CFastStringInt> GetPlayerZones();

void RefreshPlayerScoresIdentity(CGamePlayerOfficialScores& record); // as the player is called now
