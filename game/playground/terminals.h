#pragma once

#include "core/gm/gm_2d.h"
#include "core/text/text.h"
#include "game/players/terminal.h"
#include "game/playground/playground.h"

#include <optional>

class CSystemConfigDisplay;

// Each seat gets a screen, and a camera with an ear; the first one that of the map.
void CreateGameTerminals(CGamePlayground& playground, const SPlayScreens& screens);
void DestroyGameTerminals(CGamePlayground& playground);

// How far one sees on a map, in its squares, as the user has chosen; nothing: as far as there is something.
std::optional<float> GetViewDistance(const CSystemConfigDisplay& display, u32 vertexCount);

// What one who watches has last chosen, on the first screen: it holds in the next game.
struct SSpectatorChoice {
    ESpectatorCameraType Camera = ESpectatorCameraType::Replay;
    ESpectatorCameraTarget Target = ESpectatorCameraTarget::Auto;
    CFastString Login = {};
};
inline SSpectatorChoice g_LastSpectatorChoice;
