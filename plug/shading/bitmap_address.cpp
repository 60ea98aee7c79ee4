/*
 * Stores where the coordinates of a texture come from, and computes one kind of them from a
 * position in the world. The chunk ends with an optional transform, whose length follows from a
 * code in front of it.
 */
#include "plug/shading/bitmap_address.h"

#include "core/archive.h"
#include "core/known_version.h"

#include <algorithm>

namespace {

// One kind of texture transform in files: its code, and how many numbers follow.
struct STransformKind {
    u32 Code;
    size_t Count;
};
// A transform of 6 numbers is stored as code 1 and one of 16 as code 0. The code with all bits set
// stands for no transform.
constexpr STransformKind kTransformKinds[] = { { 0xFFFFFFFF, 0 }, { 0, 16 }, { 1, 6 } };

// Works in both directions by looking up the kind twice. Writing finds the code by the buffer's
// size, and any size not in the table gets the code for no transform. Reading replaces that code
// with the stored one, and the second lookup tells how many numbers follow.
void DoTransform(CClassicArchive& archive, CFastBuffer<float>& transform)
{
    const auto* kind = std::ranges::find(kTransformKinds, transform.size(), &STransformKind::Count);
    u32 code = kind == std::end(kTransformKinds) ? 0xFFFFFFFF : kind->Code;
    archive.DoNat32(&code);
    kind = std::ranges::find(kTransformKinds, code, &STransformKind::Code);
    // This must come before the count is used, because for an unknown code `kind` points past the
    // end of the table.
    if (kind == std::end(kTransformKinds)) archive.ThrowCorrupted("Unknown texture transform", kNewerVersionCode);
    if (!archive.IsWriting) transform.resize(kind->Count);
    for (size_t i = 0; i < kind->Count; ++i) archive.DoReal(&transform[i]);
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugBitmapAddress) = {
    .ClassId = ClassIdOf<CPlugBitmapAddress>,
    .Factory = MwNew<CPlugBitmapAddress>,
    .Members = {
        FIELD(GenerateUV),
        FIELD(TexCoordIndex),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& address, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            address.GenerateUV.Archive(archive);
            archive.DoInteger(&address.TexCoordIndex);
            archive.DoNat32(&address.AddressFlags);
            DoTransform(archive, address.TexCoordTransform);
        }},
    },
};
// clang-format on

bool CPlugBitmapAddress::NeedsNormals() const
{
    constexpr std::string_view kModes[] = { "CameraNormal",          "WorldNormal",
                                            "WorldNormalNeg",        "EyeNormal",
                                            "LightDir0Reflect",      "CameraReflectionVector",
                                            "WorldReflectionVector", "WaterReflectionVector" };
    // A null name means that no mode is set, and then no normals are needed.
    const CFastString* mode = GenerateUV.GetName();
    return mode && std::ranges::count(kModes, *mode);
}

GmVec2 GenerateUvWorldPosXYblendZY(const CPlugBitmap& bitmap, const GmVec3& position, const GmVec3& normal)
{
    // Where x and z of the normal are equally large, the bitmap runs along x.
    const bool facesX = std::fabs(normal.z) < std::fabs(normal.x);
    // Opposite walls run in opposite directions, so that the picture is not reversed on one of
    // them. At z = 5 with a scale of 0.5, a normal of (1, 0, 0) gives u = -2.5 and (-1, 0, 0)
    // gives 2.5.
    const bool isMirrored = facesX ? normal.x > 0 : normal.z < 0;
    const float u = (facesX ? position.z : position.x) * bitmap.DefaultTexCoordScale.x;
    return { isMirrored ? -u : u, position.y * bitmap.DefaultTexCoordScale.y - bitmap.DefaultTexCoordTrans.y };
}
