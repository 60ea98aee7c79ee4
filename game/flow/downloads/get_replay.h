#pragma once

#include "game/session/downloads/downloads.h"

// Downloads the replay of a player's record on a map from the master server, and puts it among those of the game.
CMwRoutine LaunchGetReplayRequest(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login);
