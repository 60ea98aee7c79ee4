/*
 * Moves the points of a mesh by a matrix, and turns its normals and tangents by a second one made
 * for directions. If the location mirrors, the corners of each polygon are reversed too, in step
 * across the group's lists, because mirroring alone would turn fronts into backs.
 */
#include "plug/model/mesh/transform.h"

#include "plug/model/model_mesh.h"

#include <algorithm>

namespace {

// Corners a, b, c, d become d, c, b, a. The `perCorner` entries of a corner move as one block and
// keep their order, so its texture layers are not mixed up.
template <class T> void ReverseCorners(std::vector<T>& list, size_t cornerCount, size_t perCorner = 1)
{
    if (list.empty()) return;
    for (auto polygon = list.begin(); polygon != list.end(); polygon += cornerCount * perCorner)
        for (size_t a = 0, b = cornerCount - 1; a < b; ++a, --b)
            std::swap_ranges(polygon + a * perCorner, polygon + (a + 1) * perCorner, polygon + b * perCorner);
}

} // namespace

void TransformMesh(CPlugModelMesh& mesh, const GmIso4& location)
{
    const auto move = [&](std::vector<GmVec3>& points) {
        for (GmVec3& point : points) point.MultIso4(location);
    };
    move(mesh.Positions);
    move(mesh.FramePositions);
    for (SPlugModelMeshBlendShape& shape : mesh.BlendShapes)
        for (SPlugModelMeshBlendTarget& target : shape.Targets) move(target.Positions);

    const bool isMirroring = location.IsMirroring();
    // Under uneven scale or shear, the matrix for points would tilt normals away from their
    // surface.
    const GmMat3 turn = GmMat3().SetForNormals(location);
    for (SPlugModelMeshPolyGroup& group : mesh.PolyGroups) {
        if (isMirroring) {
            ReverseCorners(group.VertexIndices, group.CornerCount);
            ReverseCorners(group.Normals, group.CornerCount);
            ReverseCorners(group.Colors, group.CornerCount);
            ReverseCorners(group.UvsByCorner, group.CornerCount, mesh.PolyFormat.UvLayerCount());
            ReverseCorners(group.Tangents, group.CornerCount);
        }
        for (GmVec3& normal : group.Normals) normal.MultMat3(turn).Normalize();
        for (SPlugModelMeshTangent& tangent : group.Tangents) {
            tangent.TangentU.MultMat3(turn).Normalize();
            tangent.TangentV.MultMat3(turn).Normalize();
        }
    }

    for (SPlugModelMeshSphere& sphere : mesh.Spheres) sphere.Center.MultIso4(location);
    // Orthonormalize takes scale and shear out of the product, so the box is only turned and
    // moved.
    for (SPlugModelMeshBox& box : mesh.Boxes) box.Location.MultLeft(location).Orthonormalize();
}
