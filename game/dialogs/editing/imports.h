#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnApp;

// Files from elsewhere become the game's: the player puts them anywhere into his folder, and chooses them there.
// Nothing when he cancels, and when it fails, after a message.
CMwRoutineOf<std::optional<u32>> ImportMusicFile(CGameCtnApp& app);             // its place among the user's musics
CMwRoutineOf<std::optional<CFastStringInt>> ImportAvatarFile(CGameCtnApp& app); // its name
