/*
 * Decides which objects can share a mesh: IsPackable() judges an object alone, and CanMergeWith()
 * compares it with a mesh or a second object.
 */
#include "hms/packer/object.h"

static bool AreOnSamePlane(const GmIso4& a, const GmIso4& b)
{
    const GmVec3 upA = a.GetAxisY(), upB = b.GetAxisY();
    // For axes of length 1, 0.99 allows a tilt of about 8 degrees between the planes.
    return Dot(upA, upB) >= 0.99f && std::fabs(Dot(upA, a.Transl) - Dot(upB, b.Transl)) <= 0.1f;
}

bool SHmsVPackerObject::IsPackable() const
{
    if (IsMoving || NeedsOwnSpace() || Shader->VisibleMaxDistAtFov90 > 0 || Shader->VisibleMinScreenHeight01 > 0)
        return false;
    if (Tree->Flags.UseRenderBefore || Visual->GetSkin()) return false;
    const auto* const mesh = NodAs<CPlugVisual3D>(Visual.Get());
    return mesh && mesh->IsPackable() && mesh->FrameIndexRanges.empty();
}

bool SHmsVPackerObject::CanMergeWith(const SHmsVPackerObject& other, const GmIso4& location, u32 vertexCount) const
{
    constexpr u32 kMaxVertices = 0xFFFF;
    // The sum is made in 64 bits so that it cannot wrap: 40000 + 25535 vertices still fit, 40000 +
    // 25536 do not.
    return Shader == other.Shader && u64(VertexCount) + vertexCount <= kMaxVertices &&
           Visual->GetPrimitiveKind() == other.Visual->GetPrimitiveKind() &&
           (GetRequiredVertexSpace() != kPlaneY || AreOnSamePlane(Location, location));
}
