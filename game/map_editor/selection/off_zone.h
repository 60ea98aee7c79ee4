#pragma once

#include "game/map/document/box_volume.h"

class CGameCtnEditorCommon;

// Where players may not go. Its map keeps it as boxes, in whatever steps; the editor draws it in these.
constexpr GmNat3 kOffZoneSteps{ 3, 1, 3 };
void RefineOffZone(SGameCtnBoxVolume& volume); // unless its cells are divided in a way that does not fit
// Marks all between two corners, with these, or clears it. False, and nothing changes, outside the map.
bool SetRange(SGameCtnBoxVolume& volume, const GmNat3& mapSize, const SGameCtnSubCell& from, const SGameCtnSubCell& to,
              bool isOn);

// What a user has dragged: it ends where the drag began within it, else it grows.
void DragOffZone(CGameCtnEditorCommon& editor, const SGameCtnSubCell& from, const SGameCtnSubCell& to);
void ShowOffZone(CGameCtnEditorCommon& editor);
