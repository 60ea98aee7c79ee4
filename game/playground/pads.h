#pragma once

class CGameCtnApp;
class CGamePlayground;

// Applies the player's settings for game controllers. Some of them depend on the vehicle of the map.
void ApplyPadSettings(const CGameCtnApp& app);

// Returns whether the players drive vehicles. Menus then offer the settings of pads, not those of the mouse.
bool IsPlayedWithVehicles(const CGamePlayground& playground);

// Shakes the pads as the driven vehicle does, unless several players share the screen. Must be called in each frame:
// soon after the last call the pads are still.
void ShakePads(const CGamePlayground& playground);
