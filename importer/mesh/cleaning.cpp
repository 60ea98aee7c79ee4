/*
 * Reduces a mesh in place: spare material slots, unused vertices and degenerate polygons go, and
 * vertices that nearly coincide become one. CleanMesh fixes the order of the steps, and removes
 * polygons again after a weld because joined corners can collapse a sound polygon. Tolerances are
 * meant for the mesh at its placed size, so they are scaled down by the enlargement. A mesh with
 * sprites or lines only gets its materials compacted.
 */
#include "importer/mesh/cleaning.h"

#include "core/radix_sort.h"
#include "importer/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

namespace {

constexpr u32 kNone = 0xFFFFFFFF;

bool HasSpritesOrLines(const CPlugModelMesh& mesh) { return !mesh.SpriteVertexIndices.empty() || !mesh.Lines.empty(); }

bool IsTriangleWellShaped(const GmVec3& a, const GmVec3& b, const GmVec3& c, float areaTolerance)
{
    const GmVec3 ab = b - a, ac = c - a;
    const float squaredAb = SquaredLength(ab), squaredAc = SquaredLength(ac);
    const auto [shortest, longest] =
        std::minmax({ std::sqrt(squaredAb), std::sqrt(squaredAc), std::sqrt(SquaredLength(c - b)) });
    const float squaredArea = SquaredLength(Cross(ab, ac)); // of twice the triangle
    // The second test wants the sine of the angle at `a` to be above 1e-5. Being strict, it also
    // rejects three equal points, which pass the first test as 0 <= 0.
    return longest * 1e-5f <= shortest && squaredArea > 1e-10f * squaredAb * squaredAc &&
           !(areaTolerance > 0 && squaredArea < areaTolerance * areaTolerance);
}

} // namespace

void CleanMesh(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float enlargement)
{
    // Areas grow with the square of lengths: at an enlargement of 2, the tolerance is a quarter.
    const float areaTolerance = tolerances.AreaTolerance / (enlargement * enlargement);
    CompactMaterials(mesh);
    RemoveUnusedVertices(mesh);
    RemoveDegeneratePolygons(mesh, areaTolerance);
    if (WeldVertices(mesh, tolerances.PositionTolerance, enlargement)) RemoveDegeneratePolygons(mesh, areaTolerance);
}

float GetEnlargement(const GmMat3& location)
{
    const float volume = Dot(location.GetAxisX(), Cross(location.GetAxisY(), location.GetAxisZ()));
    // The cube root of the volume is the mean scale: axes scaled by 8, 1 and 1 give 2. Mirroring
    // does not matter, and shrinking counts as 1, so it never loosens a tolerance.
    return std::max(1.f, std::cbrt(std::fabs(volume)));
}

void RemoveUnusedVertices(CPlugModelMesh& mesh)
{
    if (HasSpritesOrLines(mesh) || !mesh.BlendShapes.empty()) return;
    // Vertices are numbered in the order of their first use: corners 7, 3, 7 become 0, 1, 0, and
    // `used` holds 7, 3. Only polygon corners are renumbered here, hence the early return for
    // other users of vertices.
    std::vector<u32> newIndices(mesh.GetVertexCount(), kNone), used;
    for (u32 polygon = 0; polygon < mesh.GetPolyCount(); ++polygon) {
        const auto poly = mesh.GetPoly(polygon);
        for (u32 corner = poly.First; corner < poly.End; ++corner) {
            u32& vertex = poly.Lists.VertexIndices[corner];
            if (newIndices[vertex] == kNone) {
                newIndices[vertex] = u32(used.size());
                used.push_back(vertex);
            }
            vertex = newIndices[vertex];
        }
    }
    mesh.SetVertices(mesh, used);
}

void RemoveDegeneratePolygons(CPlugModelMesh& mesh, float areaTolerance)
{
    if (HasSpritesOrLines(mesh)) return;
    // Needs no reset between polygons, because each writes its own number. Finding that number
    // already there means that the polygon uses the vertex twice.
    std::vector<u32> lastUsers(mesh.GetVertexCount(), kNone); // the polygon that used a vertex last
    const auto isSound = [&](u32 polygon) {
        const auto poly = mesh.GetPoly(polygon);
        const std::span corners(poly.Lists.VertexIndices.data() + poly.First, poly.End - poly.First);
        for (const u32 vertex : corners)
            if (std::exchange(lastUsers[vertex], polygon) == polygon) return false;
        // One well-shaped triangle of the fan around the first corner is enough to keep the
        // polygon. Fewer than three corners give no triangle, so such a polygon goes.
        for (u32 i = 2; i < corners.size(); ++i)
            if (IsTriangleWellShaped(mesh.Positions[corners[0]], mesh.Positions[corners[i - 1]],
                                     mesh.Positions[corners[i]], areaTolerance))
                return true;
        return false;
    };
    std::vector<u32> kept;
    for (u32 polygon = 0; polygon < mesh.GetPolyCount(); ++polygon)
        if (isSound(polygon)) kept.push_back(polygon);
    if (kept.size() == mesh.GetPolyCount()) return;

    // The copy has to be made before the clearing, as the kept polygons are read back from it.
    const CMwNodRef<CPlugModelMesh> source = mesh.Copy();
    mesh.ClearPolygons();
    mesh.AddPolygons(*source, kept);
}

bool WeldVertices(CPlugModelMesh& mesh, float tolerance, float enlargement)
{
    if (tolerance == 0 || HasSpritesOrLines(mesh) || !mesh.BlendShapes.empty()) return false;
    // The small addend widens the reach a little, but the sweep below still limits the distance in
    // x to the plain tolerance.
    const float squaredReach = (tolerance * tolerance + 1e-5f) / (enlargement * enlargement);
    tolerance /= enlargement;

    const u32 count = mesh.GetVertexCount();
    std::vector<float> xs;
    for (const GmVec3& position : mesh.Positions) xs.push_back(position.x);
    CFastRadixSort sort;
    sort.SortReals(xs);
    const std::vector<u32>& order = sort.Ranks;
    std::vector<GmVec3> positions;
    std::vector<u32> anchors; // the place of the vertex that each has joined, or its own
    for (u32 place = 0; place < count; ++place) {
        positions.push_back(mesh.Positions[order[place]]);
        anchors.push_back(place);
    }

    bool isAnyWelded = false;
    for (u32 place = 0, end = 0; place < count; ++place) {
        // Places are sorted by x, so `end` only moves forward and each vertex is compared with few
        // others.
        end = std::max(end, place + 1);
        while (end < count && positions[end].x - positions[place].x < tolerance) ++end;
        if (anchors[place] != place) continue;
        GmVec3 sum = positions[place];
        u32 joined = 0;
        for (u32 other = place + 1; other < end; ++other) {
            // Distances are measured from the anchor's old position, not from the growing mean, so
            // chains do not collapse. With tolerance 1 and x of 0, 0.8 and 1.6, the first two join
            // at 0.4 and the third stays.
            if (anchors[other] != other || !(SquaredLength(positions[other] - positions[place]) < squaredReach))
                continue;
            anchors[other] = place;
            sum += positions[other];
            ++joined;
        }
        if (!joined) continue;
        mesh.Positions[order[place]] = sum * (1.f / float(joined + 1));
        isAnyWelded = true;
    }
    if (!isAnyWelded) return false;

    std::vector<u32> kept, newIndices(count);
    for (u32 place = 0; place < count; ++place) {
        // An anchor lies at an earlier place than those that joined it, so its new index is
        // already known here.
        newIndices[order[place]] = anchors[place] == place ? u32(kept.size()) : newIndices[order[anchors[place]]];
        if (anchors[place] == place) kept.push_back(order[place]);
    }
    mesh.SetVertices(mesh, kept);
    mesh.ForVertexIndices([&](u32& vertex) { vertex = newIndices[vertex]; });
    return true;
}
