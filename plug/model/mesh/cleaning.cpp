#include "plug/model/mesh/cleaning.h"

#include "core/gm/gm_point_cells.h"
#include "core/radix_sort.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace {

constexpr u32 kUnused = 0xFFFFFFFF;

bool HasSpritesOrLines(const CPlugModelMesh& mesh) { return !mesh.SpriteVertexIndices.empty() || !mesh.Lines.empty(); }

bool IsTriangleWellShaped(const GmVec3& a, const GmVec3& b, const GmVec3& c, float areaTolerance)
{
    const GmVec3 ab = b - a, ac = c - a;
    const float squaredAb = SquaredLength(ab), squaredAc = SquaredLength(ac), squaredBc = SquaredLength(c - b);
    const float shortest = std::min({ squaredAb, squaredAc, squaredBc }); // squared, too
    const float longest = std::max({ squaredAb, squaredAc, squaredBc });
    const float squaredArea = SquaredLength(Cross(ab, ac)); // of twice the triangle
    return longest * 1e-10f <= shortest && squaredArea > 1e-10f * squaredAb * squaredAc &&
           !(areaTolerance > 0 && squaredArea < areaTolerance * areaTolerance);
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

// For each position the one that it joins, or its own number. One that others join moves to the middle of all.
std::vector<u32> FindAnchors(std::vector<GmVec3>& positions, float toleranceX, float squaredReach)
{
    constexpr u32 kManyPoints = 32; // to look at, one by one
    std::optional<GmPointCells> cells;
    const u32 count = u32(positions.size());
    std::vector<u32> anchors(count);
    std::iota(anchors.begin(), anchors.end(), 0);
    for (u32 anchor = 0, end = 0; anchor < count; ++anchor) {
        end = std::max(end, anchor + 1);
        while (end < count && positions[end].x - positions[anchor].x < toleranceX) ++end;
        if (anchors[anchor] != anchor) continue;

        const GmVec3 position = positions[anchor];
        GmVec3 sum = position;
        u32 joined = 0;
        const auto joinIfNear = [&](u32 other) {
            if (anchors[other] != other || !(SquaredLength(positions[other] - position) < squaredReach)) return;
            anchors[other] = anchor;
            sum += positions[other];
            ++joined;
        };
        if (end - anchor <= kManyPoints) {
            for (u32 other = anchor + 1; other < end; ++other) joinIfNear(other);
        } else {
            if (!cells) {
                cells.emplace(std::sqrt(squaredReach), count);
                for (const GmVec3& each : positions) cells->Add(each);
            }
            for (const u32 other : cells->Find(position, anchor + 1, end)) joinIfNear(other);
        }
        if (joined) positions[anchor] = sum * (1.f / float(joined + 1));
    }
    return anchors;
}

} // namespace

void CleanMesh(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float enlargement)
{
    const float areaTolerance = tolerances.AreaTolerance / (enlargement * enlargement);
    CompactMaterials(mesh);
    RemoveUnusedVertices(mesh);
    RemoveDegeneratePolygons(mesh, areaTolerance);
    const std::vector<bool> joined = WeldVertices(mesh, tolerances.PositionTolerance, enlargement);
    if (!joined.empty()) RemoveDegeneratePolygons(mesh, areaTolerance, joined);
}

float GetEnlargement(const GmMat3& location)
{
    const float volume = Dot(location.GetAxisX(), Cross(location.GetAxisY(), location.GetAxisZ()));
    return std::max(1.f, std::cbrt(std::fabs(volume)));
}

void RemoveUnusedVertices(CPlugModelMesh& mesh)
{
    if (HasSpritesOrLines(mesh) || !mesh.BlendShapes.empty()) return;
    std::vector<u32> newIndices(mesh.GetVertexCount(), kUnused), used;
    for (u32 polygon = 0, count = mesh.GetPolyCount(); polygon < count; ++polygon) {
        const auto poly = mesh.GetPoly(polygon);
        for (u32 corner = poly.First; corner < poly.End; ++corner) {
            u32& vertex = poly.Lists.VertexIndices[corner];
            if (newIndices[vertex] == kUnused) {
                newIndices[vertex] = u32(used.size());
                used.push_back(vertex);
            }
            vertex = newIndices[vertex];
        }
    }
    mesh.SetVertices(mesh, used);
}

void RemoveDegeneratePolygons(CPlugModelMesh& mesh, float areaTolerance, const std::vector<bool>& atVertices)
{
    if (HasSpritesOrLines(mesh)) return;
    std::vector<u32> lastUsers(mesh.GetVertexCount(), kUnused); // the polygon that used a vertex last
    const auto isSound = [&](u32 polygon) {
        const auto poly = mesh.GetPoly(polygon);
        const std::span corners(poly.Lists.VertexIndices.data() + poly.First, poly.End - poly.First);
        if (!atVertices.empty() && std::ranges::none_of(corners, [&](u32 vertex) { return atVertices[vertex]; }))
            return true;
        for (const u32 vertex : corners)
            if (std::exchange(lastUsers[vertex], polygon) == polygon) return false;
        for (u32 i = 2; i < corners.size(); ++i)
            if (IsTriangleWellShaped(mesh.Positions[corners[0]], mesh.Positions[corners[i - 1]],
                                     mesh.Positions[corners[i]], areaTolerance))
                return true;
        return false;
    };
    std::vector<u32> kept;
    kept.reserve(mesh.GetPolyCount());
    for (u32 polygon = 0, count = mesh.GetPolyCount(); polygon < count; ++polygon)
        if (isSound(polygon)) kept.push_back(polygon);
    if (kept.size() != mesh.GetPolyCount()) mesh.KeepPolygons(kept);
}

std::vector<bool> WeldVertices(CPlugModelMesh& mesh, float tolerance, float enlargement)
{
    const float squaredReach = (tolerance * tolerance + 1e-5f) / (enlargement * enlargement);
    if (tolerance == 0 || squaredReach == 0 || HasSpritesOrLines(mesh) || !mesh.BlendShapes.empty()) return {};

    const std::vector<u32> order = OrderByX(mesh.Positions);
    std::vector<GmVec3> positions;
    positions.reserve(order.size());
    for (const u32 vertex : order) positions.push_back(mesh.Positions[vertex]);
    const std::vector<u32> anchors = FindAnchors(positions, tolerance / enlargement, squaredReach);

    std::vector<u32> kept, newIndices(order.size());
    std::vector<bool> areJoined(order.size());
    for (u32 place = 0; place < order.size(); ++place) {
        if (anchors[place] == place) {
            newIndices[order[place]] = u32(kept.size());
            kept.push_back(order[place]);
            mesh.Positions[order[place]] = positions[place];
        } else {
            const u32 joined = newIndices[order[anchors[place]]];
            newIndices[order[place]] = joined;
            areJoined[joined] = true;
        }
    }
    if (kept.size() == order.size()) return {};
    mesh.SetVertices(mesh, kept);
    mesh.ForVertexIndices([&](u32& vertex) { vertex = newIndices[vertex]; });
    return areJoined;
}
