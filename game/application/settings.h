#pragma once

#include "platform/types.h"

class CGameApp;

void SaveAudioVolumesToConfig(CGameApp& app); // saves the settings, with the current volumes

// Return whether the chat, the pictures and the skins of other players may be shown. The settings can forbid each of
// them; the player's profile can forbid the chat and the pictures.
bool CanDisplayChat(const CGameApp& app);
bool CanDisplayAvatars(const CGameApp& app);
bool CanDisplayPlayerSkins(const CGameApp& app);
