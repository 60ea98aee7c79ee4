#pragma once

#include "platform/types.h"

class CGameApp;

void SaveAudioVolumesToConfig(CGameApp& app); // writes the current volumes into the settings

// Whether the settings and the player allow to show this of other players.
bool CanDisplayChat(const CGameApp& app);
bool CanDisplayAvatars(const CGameApp& app);
bool CanDisplayPlayerSkins(const CGameApp& app);
