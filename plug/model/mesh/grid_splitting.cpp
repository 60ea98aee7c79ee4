/*
 * Cuts a lod mesh into one lod mesh for each occupied grid cell. FindCellContents sorts the
 * polygons, sprites and lines of one mesh into selections by cell, and CMeshSplitter extracts a
 * mesh for each selection. SplitLodMeshByGrid does this for each mesh of each level and puts the
 * results into the same level and slot of the part that belongs to the cell.
 */
#include "plug/model/mesh/grid_splitting.h"

#include "plug/model/mesh/splitting.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <map>

namespace {

using Cell = std::array<s32, 3>;

// Returns the cell of a point. The grid does not cut along an axis without a cell size.
Cell GetGridCell(const GmVec3& point, const CPlugModelLodMesh& grid)
{
    Cell cell{};
    for (u32 axis = 0; axis < 3; ++axis) {
        const float size = grid.OptimSplitGridCellSize[axis];
        // Written with a negation so that a NaN size also leaves the axis uncut.
        if (!(std::fabs(size) > 1e-5f)) continue;
        // Rounding after subtracting a half acts like rounding down: with a size of 10 and the
        // origin at 0, 3 gives cell 0, 13 gives 1 and -0.5 gives -1. A point exactly on a border
        // goes to the even cell, so 10 gives 0 and 20 gives 2. The result is then limited to the
        // range of s32, because converting a value outside it is undefined.
        const float place = std::nearbyint((point[axis] - grid.OptimSplitGridOrigin[axis]) / size - 0.5f);
        // NaN becomes the minimum, because fmax ignores it
        cell[axis] = s32(std::fmin(std::fmax(double(place), -0x1p31), 0x1p31 - 1));
    }
    return cell;
}

// The center is the mean of the corners, in the space of the mesh. The caller moves it to where
// the grid lies.
GmVec3 FindCenter(const CPlugModelMesh& mesh, u32 polygon)
{
    const std::span vertices = mesh.GetPoly(polygon).GetVertices();
    GmVec3 sum;
    for (const u32 vertex : vertices) sum += mesh.Positions[vertex];
    return sum / float(vertices.size());
}

// The parts of a mesh that each cell gets, in the order in which the cells are found.
struct SCellContents {
    std::vector<Cell> Cells;
    std::vector<SMeshSelection> Selections;
};

SCellContents FindCellContents(const CPlugModelMesh& mesh, const GmIso4& location, const CPlugModelLodMesh& grid)
{
    SCellContents contents;
    std::map<Cell, size_t> places;
    const auto contentAt = [&](const GmVec3& point) -> SMeshSelection& {
        const Cell cell = GetGridCell(point, grid);
        // A new cell gets the next free number. Cells and Selections grow together, so one number
        // serves for both.
        const auto [place, isNew] = places.try_emplace(cell, contents.Cells.size());
        if (isNew) {
            contents.Cells.push_back(cell);
            contents.Selections.emplace_back();
        }
        return contents.Selections[place->second];
    };
    for (u32 i = 0; i < mesh.GetPolyCount(); ++i) contentAt(FindCenter(mesh, i).MultIso4(location)).Polygons.Add(i);

    // Sprites and lines are cut along a grid that moves with the mesh, because existing models rely on it.
    for (u32 i = 0; i < mesh.SpriteVertexIndices.size(); ++i)
        contentAt(mesh.Positions[mesh.SpriteVertexIndices[i]]).Sprites.Add(i);
    for (u32 i = 0; i < mesh.Lines.size(); ++i) {
        const auto [a, b] = mesh.Lines[i];
        contentAt((mesh.Positions[a] + mesh.Positions[b]) * 0.5f).Lines.Add(i);
    }
    return contents;
}

// Keeps the levels with their distances and the locations of their slots, but no meshes. A slot
// stays null if the cell has nothing from that mesh.
CMwNodRef<CPlugModelLodMesh> MakeEmptyCopy(const CPlugModelLodMesh& lodMesh)
{
    const CMwNodRef<CPlugModelLodMesh> copy(new CPlugModelLodMesh);
    copy->Levels = lodMesh.Levels;
    for (SPlugModelLodLevel& level : copy->Levels)
        for (auto& placed : level.Meshes) placed.Nod = {};
    return copy;
}

} // namespace

std::vector<CMwNodRef<CPlugModelLodMesh>> SplitLodMeshByGrid(const CPlugModelLodMesh& lodMesh, const GmIso4& location)
{
    std::vector<CMwNodRef<CPlugModelLodMesh>> parts;
    // Shared by all levels and slots, so that things in the same cell end up in one part,
    // whichever level they come from. The parts stand in the order in which their cells are first
    // found.
    std::map<Cell, size_t> places;
    for (u32 level = 0; level < lodMesh.Levels.size(); ++level)
        for (u32 slot = 0; slot < lodMesh.Levels[level].Meshes.size(); ++slot) {
            const auto& [mesh, meshLocation] = lodMesh.Levels[level].Meshes[slot];
            if (!mesh) continue;
            // The place of the mesh within the lod mesh comes first, then the place of the lod
            // mesh in the model.
            const auto [cells, selections] = FindCellContents(*mesh, GmIso4(meshLocation).MultLeft(location), lodMesh);
            CMeshSplitter splitter(*mesh);
            for (u32 i = 0; i < cells.size(); ++i) {
                const auto [place, isNew] = places.try_emplace(cells[i], parts.size());
                if (isNew) parts.push_back(MakeEmptyCopy(lodMesh));
                parts[place->second]->Levels[level].Meshes[slot].Nod = splitter.Extract(selections[i]);
            }
        }
    return parts;
}
