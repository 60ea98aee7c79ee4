#pragma once

#include "platform/types.h"

class CGameApp;

void SaveAudioVolumesToConfig(CGameApp& app); // as they are heard now

// What the settings and the player allow to be shown of others.
bool CanDisplayChat(const CGameApp& app);
bool CanDisplayAvatars(const CGameApp& app);
bool CanDisplayPlayerSkins(const CGameApp& app);
