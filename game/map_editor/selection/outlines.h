#pragma once

#include "game/map/document/box_volume.h"

class CGameCtnEditorCommon;
class CGameOutlineBox;

// Bodies that the editor shows in its scene around cells: what is selected, what is drawn, what lies below the ground.

inline constexpr u32 GmNat3::*kCellAxes[] = { &GmNat3::x, &GmNat3::y, &GmNat3::z };

constexpr GmColor kBlueOutline{ 0.05f, 0.05f, 0.17f };

// What is drawn with the mouse. Where the place mode fills rectangles, it reaches from their ground to the top.
struct SDraggedBox {
    SGameCtnSubCell Min, Max;
};
SDraggedBox GetDraggedBox(const CGameCtnEditorCommon& editor);
void ShowDraggedBox(CGameCtnEditorCommon& editor); // hides it while it has one cell

void ShowSelection(CGameCtnEditorCommon& editor);       // that of the place mode
void ShowCustomSelection(CGameCtnEditorCommon& editor); // of scripts
void ShowUnderground(CGameCtnEditorCommon& editor);     // while the user looks from below

// In the scene of the editor, from the first cell on. The grid may divide its cells. Nothing to show hides it.
void ShowOutline(const CGameCtnEditorCommon& editor, CMwNodRef<CGameOutlineBox>& box, const GmColor& color,
                 const GmNat3& first, const SGameCtnBoxVolume::SGrid& grid, const GmNat3& steps = { 1, 1, 1 });
void ShowCells(const CGameCtnEditorCommon& editor, CMwNodRef<CGameOutlineBox>& box, const GmColor& color,
               std::span<const GmNat3> cells);
void HideOutline(const CMwNodRef<CGameOutlineBox>& box);
