#pragma once

#include "game/map/document/box_volume.h"

class CGameCtnEditorCommon;

// The off-zone is where players may not go. A map keeps the off-zone as boxes, and may divide its cells into any number
// of steps for these boxes. The editor divides each cell into kOffZoneSteps.
constexpr GmNat3 kOffZoneSteps{ 3, 1, 3 };
// Makes the parts of the cells in `volume` as fine as kOffZoneSteps, if the present parts can be divided evenly.
void RefineOffZoneSteps(SGameCtnBoxVolume& volume);
// Marks or clears all between two corners, including the corners. Returns false, and changes nothing, if a corner is
// outside the map.
bool SetRange(SGameCtnBoxVolume& volume, const GmNat3& mapSize, const SGameCtnSubCell& from, const SGameCtnSubCell& to,
              bool isOn);

// Clears the dragged box if the drag began within the off-zone, else adds it to the off-zone.
void ToggleOffZoneInDraggedBox(CGameCtnEditorCommon& editor, const SGameCtnSubCell& from, const SGameCtnSubCell& to);
void ShowOffZone(CGameCtnEditorCommon& editor); // outlines the off-zone, for the mode in which the user changes it
void UpdateOffZoneMesh(CGameCtnEditorCommon& editor); // shows the off-zone anew in the game scene
