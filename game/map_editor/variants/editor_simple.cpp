/*
 * Takes the setup of the free editor, passing over that of the puzzle editor, and changes its
 * column and camera if the map has a grid.
 */
#include "game/map_editor/variants/editor_simple.h"

#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"

MW_CLASS_TABLE(CGameCtnEditorSimple) = { .ClassId = 0x03115000, .Factory = MwNew<CGameCtnEditorSimple> };

SGameCtnEditorSetup CGameCtnEditorSimple::GetDefaultSetup() const
{
    SGameCtnEditorSetup setup = CGameCtnEditorFree::GetDefaultSetup();
    if (!Challenge || !Challenge->Grid) return setup;
    const SCellGeometry& cells = Challenge->Grid->GetCellGeometry();
    // Rounds down: a map 32 cells wide gives column 10.
    setup.Coord.x = Challenge->Size.x / 3;
    setup.Camera.Distance = cells.SquareSize * 200 / 32;
    setup.Camera.Yaw = kPi / 2;
    setup.Camera.Pitch = 0.225f * kPi;
    setup.Camera.Target.x = cells.SquareSize * float(setup.Coord.x);
    return setup;
}
