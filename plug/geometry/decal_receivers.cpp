/*
 * Turns the visible, textured meshes of a tree into plain lists of vertices and indices for
 * decals. For each tree, FindDecalSampler picks the bitmap, Fill copies the mesh data, and one of
 * two projections replaces the texture coordinates and tangents if the sampler generates them from
 * world positions. The location must be set before Fill, because the projections use it to place
 * the vertices in the world.
 */
#include "plug/geometry/decal_receivers.h"

#include "plug/geometry/visuals/visual.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

namespace {

using SVertex = SDecalReceiver::SVertex;

const CPlugBitmapApply* FindDecalSampler(const CPlugTree& tree)
{
    const CPlugShader* const shader = tree.GetShader();
    if (!tree.Flags.IsVisible || !tree.Visual || !shader || shader->VIdFlags.VIdBackground) return nullptr;
    for (const CMwNodRef<CPlugBitmapApply>& sampler : shader->BitmapApply)
        if (sampler->Bitmap) return sampler.Get();
    return nullptr;
}

// Copies one kind of vertex data, such as the normals, into `field` of each vertex. Returns false, and leaves zeros, if
// the visual does not have this data.
template <class T> bool Copy(const CPlugVisual& visual, EPlugVertexUsage usage, T SVertex::*field, SDecalReceiver* to)
{
    const auto values = visual.FindVertexData<T>(usage);
    // Data for fewer vertices than the list holds counts as missing, so that the loop cannot read
    // past its end. Fill must therefore size the list first.
    if (!values || values.Count < to->Vertices.size()) return false;
    for (u32 i = 0; i < to->Vertices.size(); ++i) to->Vertices[i].*field = values[i];
    return true;
}

bool CopyLayer(const CPlugVisual& visual, const CPlugBitmapApply* sampler, GmVec2 SVertex::*field, SDecalReceiver* to)
{
    // The cast turns a negative layer such as -1 into 4294967295, so one comparison refuses both
    // negative layers and those that are too high.
    return sampler && u32(sampler->TexCoordIndex) < kMaxTexCoordLayers &&
           Copy(visual, TexCoordUsage(u32(sampler->TexCoordIndex)), field, to);
}

void ProjectAlongZ(SDecalReceiver* receiver)
{
    const GmIso4& place = receiver->Location;
    // For a rotation, the transpose is the inverse, so this is the world's x axis in the space of
    // the mesh, where the normals are too. The cross product below then gives the direction in
    // which v grows: the normal (0, 0, 1) and the axis (1, 0, 0) give (0, 1, 0).
    const GmVec3 alongU = GmVec3{ 1, 0, 0 }.MultMat3Transposed(place);
    for (SVertex& vertex : receiver->Vertices) {
        const GmVec3 placed = GmVec3(vertex.Position).MultIso4(place);
        vertex.Uv = { placed.x, placed.y };
        vertex.Tangent = Cross(vertex.Normal, alongU);
        vertex.Tangent.Normalize();
    }
}

// Gives each triangle its own vertices, because the side from which the bitmap is projected depends on where the
// triangle faces: along x or along z.
void ProjectUpright(SDecalReceiver* receiver)
{
    const GmIso4& place = receiver->Location;
    std::vector<SVertex> corners;
    // Points each index at a fresh copy of its vertex, so the indices become 0, 1, 2 and so on. A
    // quad with 4 vertices and 6 indices ends up with 6 vertices.
    for (u32& index : receiver->Indices) {
        corners.push_back(receiver->Vertices[index]);
        index = u32(corners.size() - 1);
    }
    for (size_t i = 0; i < corners.size(); i += 3) {
        const GmVec3& first = corners[i].Position;
        // The side comes from the corners and not from the stored normals, which may differ within
        // a triangle. All three corners are thus projected from the same side.
        const GmVec3 front = Cross(corners[i + 1].Position - first, corners[i + 2].Position - first).MultMat3(place);
        for (SVertex& corner : std::span(corners).subspan(i, 3)) {
            corner.Uv =
                GenerateUvWorldPosXYblendZY(*receiver->SurfaceBitmap, GmVec3(corner.Position).MultIso4(place), front);
            const GmVec3 normal = GmVec3(corner.Normal).MultMat3(place);
            GmVec3 level = Cross({ 0, 1, 0 }, normal);
            level.Normalize();
            corner.Tangent = Cross(normal, level);
        }
    }
    receiver->Vertices = std::move(corners);
}

// Returns false if the visual takes no decals.
bool Fill(const CPlugTree& tree, const CPlugBitmapApply& sampler, SDecalReceiver* receiver)
{
    const CPlugVisual& visual = *tree.Visual;
    std::vector<u16> room;
    const std::span<const u16> indices = visual.GetTriangles(room);
    // Drops one or two indices at the end that make no whole triangle: of 8 indices, 6 stay.
    // ProjectUpright relies on this when it steps through the corners by threes.
    receiver->Indices.assign(indices.begin(), indices.end() - s64(indices.size() % 3));
    receiver->Vertices.resize(visual.GetVertexCount());
    if (!Copy(visual, EPlugVertexUsage::Position, &SVertex::Position, receiver)) return false;
    Copy(visual, EPlugVertexUsage::Normal, &SVertex::Normal, receiver);
    receiver->HasLightMap =
        CopyLayer(visual, tree.GetShader()->GetPreLightGenSampler(), &SVertex::LightMapUv, receiver);
    const bool hasUvs = CopyLayer(visual, &sampler, &SVertex::Uv, receiver);
    const bool hasTangents = Copy(visual, EPlugVertexUsage::TangentU, &SVertex::Tangent, receiver);

    const CFastString mode = sampler.GenerateUV.GetText(true);
    const auto project = mode == "WorldPosXY" ? ProjectAlongZ : mode == "WorldPosXYblendZY" ? ProjectUpright : nullptr;
    // Any other mode is not computed here, so the mesh itself must supply both the coordinates and
    // the tangents.
    if (!project && !mode.empty()) return hasUvs && hasTangents;
    if (!visual.IsKindOf(ClassIdOf<CPlugVisualIndexedTriangles>)) return false;
    if (project) project(receiver);
    return true;
}

} // namespace

std::vector<SDecalReceiver> CollectDecalReceivers(CPlugTree& root, const GmIso4& location)
{
    std::vector<SDecalReceiver> receivers;
    for (const CPlugTree* tree : root.GetHierarchy()) {
        const CPlugBitmapApply* const sampler = FindDecalSampler(*tree);
        if (!sampler) continue;
        SDecalReceiver receiver;
        // This is a plain pointer that does not keep the bitmap alive, so the receiver must not be
        // used after the bitmap is gone.
        receiver.SurfaceBitmap = sampler->Bitmap.Get();
        // Goes up to the parent of `root`, so that the location of `root` itself is included
        // before `location` is applied.
        receiver.Location.SetMult(tree->GetLocationToAncestor(root.GetParent()), location);
        if (Fill(*tree, *sampler, &receiver)) receivers.push_back(std::move(receiver));
    }
    return receivers;
}
