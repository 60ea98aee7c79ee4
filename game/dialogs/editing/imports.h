#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnApp;

// The Import functions let the player choose a file that lies anywhere in the user's folder, and turn it into a file of
// the game. If the file cannot be used, they show a message and return nothing. They also return nothing if the player
// cancels.
CMwRoutineOf<std::optional<u32>> ImportMusicFile(CGameCtnApp& app); // returns the index of the new music in `MusicFids`
// Returns the path of the new avatar, such as "Skins\Avatars\Me.dds".
CMwRoutineOf<std::optional<CFastStringInt>> ImportAvatarFile(CGameCtnApp& app);
