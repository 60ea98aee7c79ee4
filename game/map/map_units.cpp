/*
 * Binds the direction and cell functions to script names. MapUnitsLibrary builds the table once,
 * and all callers share it.
 */
#include "game/map/map_units.h"

#include "game/map/blocks/block_info_variant.h"

using EDir = ECardinalDir;

static CScriptLibraryDefined MakeMapUnits()
{
    CScriptLibraryDefined library{ "MapUnits" };
    library.Add("GetNextDir", [](EDir dir) { return EDir(NextCardinal(dir)); });
    library.Add("GetPreviousDir", [](EDir dir) { return EDir(PrevCardinal(dir)); });
    library.Add("GetOpposedDir", [](EDir dir) { return EDir(OppositeSide(dir)); });
    library.Add("AddDirs", [](EDir a, EDir b) { return EDir(AddCardinal(a, b)); });
    library.Add("SubDirs", [](EDir a, EDir b) { return EDir(SubCardinal(a, b)); });
    library.Add("GetNeighbourCoord", [](GmNat3 cell, EDir dir) { return MoveBySide(cell, dir); });
    // With a size of one cell the turn goes around the origin, so results can be negative: <0, 2,
    // 1> turned East gives <-1, 2, 0>.
    library.Add("GetRotatedOffset", [](GmInt3 offset, EDir dir) { return RotateUnitOffset(offset, { 1, 1, 1 }, dir); });
    library.Add("GetRotatedOffsetPositive",
                [](GmInt3 offset, EDir dir, GmNat3 size) { return RotateUnitOffset(offset, size, dir); });
    return library;
}

const CScriptLibraryDefined& MapUnitsLibrary()
{
    // Built at the first call and kept until the program ends, so the returned reference stays
    // valid.
    static const CScriptLibraryDefined s_Library = MakeMapUnits();
    return s_Library;
}
