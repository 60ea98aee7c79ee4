#pragma once

class CGameCtnApp;
class CGamePlayground;

// Game controllers, as the player wants them.
void ApplyPadSettings(const CGameCtnApp& app); // for the vehicle of the map

bool IsPlayedWithVehicles(const CGamePlayground& playground); // which pads drive best

// They shake with the vehicle that is driven. To be called each frame: soon after the last time they are still.
void ShakePads(const CGamePlayground& playground);
