#pragma once

#include "core/gm/gm_2d.h"
#include "core/text/text.h"
#include "game/players/terminal.h"
#include "game/playground/playground.h"

#include <optional>

class CSystemConfigDisplay;

// Creates a terminal for each screen, with a camera and a listener. The first terminal uses the camera of the map.
void CreateGameTerminals(CGamePlayground& playground, const SPlayScreens& layout);
void DestroyGameTerminals(CGamePlayground& playground);

// Returns how far players see on a map with `vertexCount` vertices, in squares of the map, as the user has chosen.
// Returns nothing if there is no limit.
std::optional<float> GetViewDistanceInSquares(const CSystemConfigDisplay& display, u32 vertexCount);

// The latest choice for a player who watches on the first screen: the kind of camera, and whom it shows. The player or
// the server has made this choice. It also holds in the next game.
struct SSpectatorChoice {
    ESpectatorCameraType Camera = ESpectatorCameraType::Replay;
    ESpectatorCameraTarget TargetMode = ESpectatorCameraTarget::Auto;
    CFastString Login = {};
};
inline SSpectatorChoice g_LastSpectatorChoice;
