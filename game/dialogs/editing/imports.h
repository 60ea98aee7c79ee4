#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnApp;

// These make a file from elsewhere a file of the game: the player puts it anywhere into the user's folder, and chooses
// it there. They return nothing if the player cancels, and if they fail, after a message.
CMwRoutineOf<std::optional<u32>> ImportMusicFile(CGameCtnApp& app);             // its place among the user's musics
CMwRoutineOf<std::optional<CFastStringInt>> ImportAvatarFile(CGameCtnApp& app); // its name
