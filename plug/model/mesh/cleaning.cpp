#include "plug/model/mesh/cleaning.h"

#include "core/gm/gm_point_cells.h"
#include "core/radix_sort.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <optional>

namespace {

constexpr u32 kUnused = 0xFFFFFFFF;

bool HasSpritesOrLines(const CPlugModelMesh& mesh) { return !mesh.SpriteVertexIndices.empty() || !mesh.Lines.empty(); }

bool IsTriangleWellShaped(const GmVec3& a, const GmVec3& b, const GmVec3& c, float minSquaredArea)
{
    const GmVec3 ab = b - a, ac = c - a;
    const float squaredAb = SquaredLength(ab), squaredAc = SquaredLength(ac), squaredBc = SquaredLength(c - b);
    const float shortest = std::min({ squaredAb, squaredAc, squaredBc }); // the square of the shortest side
    const float longest = std::max({ squaredAb, squaredAc, squaredBc });
    const float squaredArea = SquaredLength(Cross(ab, ac)); // the square of twice the area
    return longest * 1e-10f <= shortest && squaredArea > 1e-10f * squaredAb * squaredAc &&
           squaredArea >= minSquaredArea;
}

// Removes polygons that have too little area, or a vertex twice. Calls `visit` with the vertices of each polygon. If
// `visit` returns false, the polygon is kept in any case.
template <class Visit>
void RemoveDegeneratePolygons(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float enlargement,
                              Visit visit)
{
    const float areaTolerance = std::max(0.f, tolerances.AreaTolerance) / (enlargement * enlargement);
    const float minSquaredArea = areaTolerance * areaTolerance;
    std::vector<u32> lastUsers(mesh.GetVertexCount(), kUnused); // for each vertex, the last polygon that used it
    const auto hasArea = [&](u32 polygon, std::span<const u32> vertices) {
        if (vertices.size() > 3) // a triangle that has a vertex twice has no area anyway
            for (const u32 vertex : vertices)
                if (std::exchange(lastUsers[vertex], polygon) == polygon) return false;
        for (u32 i = 2; i < vertices.size(); ++i)
            if (IsTriangleWellShaped(mesh.Positions[vertices[0]], mesh.Positions[vertices[i - 1]],
                                     mesh.Positions[vertices[i]], minSquaredArea))
                return true;
        return false;
    };
    CIndexRuns kept;
    mesh.ForEachPolygon([&](u32 polygon, std::span<u32> vertices) {
        if (!visit(vertices) || hasArea(polygon, vertices)) kept.Add(polygon);
    });
    mesh.KeepPolygons(kept);
}

std::vector<u32> OrderByX(const std::vector<GmVec3>& positions)
{
    std::vector<float> xs;
    xs.reserve(positions.size());
    for (const GmVec3& position : positions) xs.push_back(position.x);
    CFastRadixSort sort;
    sort.SortReals(xs);
    return std::move(sort.Ranks);
}

// Joins vertices that lie together. The vertex with the least x stays, and moves to the middle of all joined vertices.
struct SJoinedVertices {
    SJoinedVertices(std::vector<GmVec3>& positions, float toleranceX, float squaredReach);

    std::vector<u32> Kept;       // the vertices that stay, sorted by x
    std::vector<u8> HaveMoved;   // for each vertex of Kept, whether others were joined to it
    std::vector<u32> NewIndices; // for each former vertex, the position in Kept of the one that replaces it
};

SJoinedVertices::SJoinedVertices(std::vector<GmVec3>& positions, float toleranceX, float squaredReach)
    : NewIndices(positions.size(), kUnused)
{
    constexpr u32 kManyPoints = 32; // more points than this are not compared one by one
    // The cells hold the points at the places from cellsStart to before cellsEnd, because adding all points takes long.
    std::optional<GmPointCells> cells;
    u32 cellsStart = 0, cellsEnd = 0;
    const std::vector<u32> order = OrderByX(positions);
    const u32 count = u32(order.size());
    for (u32 place = 0, end = 0; place < count; ++place) {
        GmVec3& position = positions[order[place]];
        end = std::max(end, place + 1);
        while (end < count && positions[order[end]].x - position.x < toleranceX) ++end;
        u32& newIndex = NewIndices[order[place]];
        if (newIndex != kUnused) continue;

        newIndex = u32(Kept.size());
        Kept.push_back(order[place]);
        GmVec3 sum = position;
        u32 joined = 0;
        const auto joinIfNear = [&](u32 other) {
            const GmVec3& otherPosition = positions[order[other]];
            u32& otherIndex = NewIndices[order[other]];
            if (otherIndex != kUnused || !(SquaredLength(otherPosition - position) < squaredReach)) return;
            otherIndex = newIndex;
            sum += otherPosition;
            ++joined;
        };
        if (end - place <= kManyPoints) {
            for (u32 other = place + 1; other < end; ++other) joinIfNear(other);
        } else {
            if (cellsEnd <= place) {
                cells.emplace(std::sqrt(squaredReach), end - place);
                cellsStart = cellsEnd = place;
            }
            for (; cellsEnd < end; ++cellsEnd) cells->Add(positions[order[cellsEnd]]);
            for (const u32 other : cells->FindCandidates(position, place + 1 - cellsStart))
                joinIfNear(cellsStart + other);
        }
        if (joined) position = sum * (1.f / float(joined + 1));
        HaveMoved.push_back(joined > 0);
    }
}

} // namespace

void CleanMesh(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float scaleInModel)
{
    CompactMaterials(mesh);
    RemoveUnusedVertices(mesh);
    RemoveDegeneratePolygons(mesh, tolerances, scaleInModel);
    WeldVertices(mesh, tolerances, scaleInModel);
}

float GetScaleInModel(const GmMat3& location)
{
    const float volume = Dot(location.GetAxisX(), Cross(location.GetAxisY(), location.GetAxisZ()));
    return std::max(1.f, std::cbrt(std::fabs(volume)));
}

void RemoveUnusedVertices(CPlugModelMesh& mesh)
{
    if (HasSpritesOrLines(mesh) || !mesh.BlendShapes.empty()) return;
    std::vector<u32> newIndices(mesh.GetVertexCount(), kUnused), used;
    mesh.ForEachPolygon([&](u32, std::span<u32> vertices) {
        for (u32& vertex : vertices) {
            u32& newIndex = newIndices[vertex];
            if (newIndex == kUnused) {
                newIndex = u32(used.size());
                used.push_back(vertex);
            }
            vertex = newIndex;
        }
    });
    mesh.SetVertices(mesh, used);
}

void RemoveDegeneratePolygons(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float scaleInModel)
{
    if (!HasSpritesOrLines(mesh))
        RemoveDegeneratePolygons(mesh, tolerances, scaleInModel, [](std::span<const u32>) { return true; });
}

void WeldVertices(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float scaleInModel)
{
    const float tolerance = tolerances.PositionTolerance;
    const float squaredReach = (tolerance * tolerance + 1e-5f) / (scaleInModel * scaleInModel);
    if (tolerance == 0 || squaredReach == 0 || HasSpritesOrLines(mesh) || !mesh.BlendShapes.empty()) return;

    const SJoinedVertices joined(mesh.Positions, tolerance / scaleInModel, squaredReach);
    if (joined.Kept.size() == mesh.GetVertexCount()) return;
    mesh.SetVertices(mesh, joined.Kept);
    RemoveDegeneratePolygons(mesh, tolerances, scaleInModel, [&](std::span<u32> vertices) {
        bool hasMoved = false;
        for (u32& vertex : vertices) {
            vertex = joined.NewIndices[vertex];
            hasMoved |= joined.HaveMoved[vertex];
        }
        return hasMoved;
    });
}
