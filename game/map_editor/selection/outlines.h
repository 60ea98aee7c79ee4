#pragma once

#include "game/map/document/box_volume.h"

class CGameCtnEditorCommon;
class CGameOutlineBox;

// Outlines that the editor shows in its scene around cells: what is selected, what is drawn, what lies below the
// ground.

inline constexpr u32 GmNat3::*kCellAxes[] = { &GmNat3::x, &GmNat3::y, &GmNat3::z };

constexpr GmColor kBlueOutline{ 0.05f, 0.05f, 0.17f };

// The box from DragFrom to DragTo, which the user draws to build, to select cells or to mark the off-zone. In the mode
// Terraform, which changes the ground, the box reaches down to the lowest ground in the drawn rectangle.
struct SDraggedBox {
    SGameCtnSubCell Min, Max;
};
SDraggedBox GetDraggedBox(const CGameCtnEditorCommon& editor);
void ShowDraggedBox(CGameCtnEditorCommon& editor); // hides the box while both corners are the same

// outlines the selected cells in the mode CopyPaste, and the blocks that the user can click in the modes Skin, Cards
// and BlockProperty
void OutlineSelectionOrPickableBlocks(CGameCtnEditorCommon& editor);
// outlines CGameCtnEditorCommon::CustomSelectionCoords, unless a script hides them
void ShowCustomSelection(CGameCtnEditorCommon& editor);
void OutlineCellsBelowGround(CGameCtnEditorCommon& editor);

// Outlines the marked parts of a grid, which begins at the cell `first` of the map. `steps` tells into how many parts
// the grid divides each cell. If there is nothing to show, the outline is hidden.
void ShowOutline(const CGameCtnEditorCommon& editor, CMwNodRef<CGameOutlineBox>& box, const GmColor& color,
                 const GmNat3& first, const SGameCtnBoxVolume::SGrid& grid, const GmNat3& steps = { 1, 1, 1 });
void ShowCells(const CGameCtnEditorCommon& editor, CMwNodRef<CGameOutlineBox>& box, const GmColor& color,
               std::span<const GmNat3> cells);
void HideOutline(const CMwNodRef<CGameOutlineBox>& box);
