#pragma once

#include "game/session/downloads/downloads.h"

// Fetches the replay of a player's record on a map, as the master server has it. It is then among those of the game.
CMwRoutine LaunchGetReplayRequest(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login);
