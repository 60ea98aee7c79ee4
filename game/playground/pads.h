#pragma once

class CGameCtnApp;
class CGamePlayground;

// Applies the player's settings for game controllers. Some of them depend on the vehicle of the map.
void ApplyPadSettings(const CGameCtnApp& app);

bool IsPlayedWithVehicles(const CGamePlayground& playground); // then the menus offer settings for pads

// Shakes the pads as the driven vehicle does. Must be called in each frame: soon after the last call the pads are
// still.
void ShakePads(const CGamePlayground& playground);
