#pragma once

#include "platform/types.h"

class CGameApp;

void SaveAudioVolumesToConfig(CGameApp& app); // as they are heard now

// Whether the settings and the player allow to show this of other players.
bool CanDisplayChat(const CGameApp& app);
bool CanDisplayAvatars(const CGameApp& app);
bool CanDisplayPlayerSkins(const CGameApp& app);
