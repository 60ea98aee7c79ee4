#pragma once

#include "game/session/downloads/downloads.h"

// Downloads the replay of a player's online record on a map, and adds it to the downloaded replays.
CMwRoutine LaunchGetReplayRequest(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login);
