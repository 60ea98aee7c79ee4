/*
 * Loads and saves frustum lights and lets tools edit the view that they light. The view is either
 * a box or a perspective, and View.IsOrtho tells which; the setters change View directly, so there
 * is no second copy to keep in step. Older chunks store the view as a box or give some flags
 * another meaning, and their readers correct the flags after the whole word has been read.
 */
#include "gx/light_frustum.h"

#include "core/archive.h"
#include "core/bits.h"
#include "core/gm/gm_real.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(GxLightFrustum) = {
    .ClassId = 0x0400A000,
    .Factory = MwNew<GxLightFrustum>,
    .Members = {
        VALUE(bool, IsOrtho, GET(IsOrtho), SET(SetIsOrtho)),
        VALUE(float, NearZ, GET(GetNearZ), SET(SetNearZ)),
        VALUE(float, FarZ, GET(GetFarZ), SET(SetFarZ)),
        VALUE(float, FovY, GET(GetFovY), SET(SetFovY)),
        VALUE(float, RatioXY, GET(GetRatioXY), SET(SetRatioXY)),
        VALUE(float, SizeX, GET(GetSizeX), SET(SetSizeX)),
        VALUE(float, SizeY, GET(GetSizeY), SET(SetSizeY)),
        BITS(DoAttenuation, FrustumFlags),
        BITS(Apply, FrustumFlags),
        BITS(Technique, FrustumFlags),
        BITS(iShadowGroup, FrustumFlags),
        BITS(DoFadeZ, FrustumFlags),
        FIELD(RatioFadeZ, .Min = 0, .Max = 1),
        BITS(UseFacePosX, FrustumFlags),
        BITS(UseFaceNegX, FrustumFlags),
        BITS(UseFacePosY, FrustumFlags),
        BITS(UseFaceNegY, FrustumFlags),
        BITS(UseFacePosZ, FrustumFlags),
        BITS(UseFaceNegZ, FrustumFlags),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& light, CClassicArchive& archive) {
            bool doAttenuation = false, useFaceNegZ = false;
            light.ReadOldView(archive);
            archive.DoBool(&doAttenuation);
            archive.DoBool(&useFaceNegZ);
            // UseFacePosZ and the other flags that this layout lacks keep the values they had.
            light.FrustumFlags.DoAttenuation = doAttenuation;
            light.FrustumFlags.UseFaceNegZ = useFaceNegZ;
            light.FrustumFlags.Technique = RenderCube;
        }},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ReadOldView(archive);
            DoBits(archive, &light.FrustumFlags);
        }},
        {0x002, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ArchiveView(archive);
            // Replaces the technique that ArchiveView has just read with the flags, so it has to
            // come second.
            light.FrustumFlags.Technique = RenderCube;
        }},
        {0x003, kReadOnly, [](Self& light, CClassicArchive& archive) {
            u32 former[2] = {};
            light.ArchiveView(archive);
            for (u32& word : former) archive.DoNat32(&word);
            // the pairs of numbers that this chunk stores in place of an EApply, in the order of EApply
            constexpr u32 kFormer[][2] = {{6, 1}, {6, 0}, {1, 1}, {6, 2}};
            // The position of a pair is the value of its EApply: {1, 1} is at index 2, which is
            // Add. The table and the enum have to keep the same order.
            const auto at = std::ranges::find_if(kFormer, [&](const u32(&pair)[2]) {
                return pair[0] == former[0] && pair[1] == former[1];
            });
            // An unknown pair falls back to ModulateAdd. Without this test it would give 4, which
            // is no EApply.
            light.FrustumFlags.Apply = at == std::end(kFormer) ? ModulateAdd : EApply(at - kFormer);
            light.FrustumFlags.Technique = RenderCube;
            light.FrustumFlags.iShadowGroup = 0;
        }},
        {0x004, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ArchiveView(archive);
            light.FrustumFlags.Technique = RenderCube;
        }},
        {0x005, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ArchiveView(archive);
            // Unlike the chunks before it, this one keeps the technique from the file.
            light.FrustumFlags.iShadowGroup = 0;
        }},
        {0x006, kSaved, [](Self& light, CClassicArchive& archive) { light.ArchiveView(archive); }},
    },
};
// clang-format on

void GxLightFrustum::ArchiveView(CClassicArchive& archive)
{
    // Chunks 0x002 to 0x006 share this layout, so a change here would alter how all of them are
    // read.
    View.Archive(archive);
    DoBits(archive, &FrustumFlags);
}

// Reads a view from an older file, which stores perspective views as boxes, too.
void GxLightFrustum::ReadOldView(CClassicArchive& archive)
{
    bool isOrtho = false;
    GmBoxAligned box;
    archive.DoBool(&isOrtho);
    box.ArchiveRaw(archive);
    View.SetOrtho(box);
    // Comes after SetOrtho, so that the value from the file stands whatever SetOrtho leaves in the
    // flag.
    View.IsOrtho = isOrtho;
}

void GxLightFrustum::SetIsOrtho(bool isOrtho)
{
    // Without this return, setting the present value again would reset the view. A real change
    // drops the old sizes and depths and starts from a fixed view; the perspective one equals that
    // of a new light.
    if (isOrtho == View.IsOrtho) return;
    if (isOrtho)
        View.SetOrtho(GmBoxAligned().SetMinMax({ -1, -1, 0 }, { 1, 1, 10 }));
    else
        View.SetPerspectiveFovY(30, 1, 0.5f, 10);
}

// Keeps the near plane at least 0.01 before the far one: with ZFar at 10, a z of 12 gives 9.99. To
// move the whole view farther away, set FarZ first.
void GxLightFrustum::SetNearZ(float z) { View.ZNear = std::min(z, View.ZFar - 0.01f); }
void GxLightFrustum::SetFarZ(float z) { View.ZFar = std::max(View.ZNear + 0.01f, z); }

// Takes YMin and YMax as tangents of the angles from the axis, so -1 and 1 give 90 degrees. The
// two may differ in size.
float GxLightFrustum::GetFovY() const { return (std::atan(View.YMax) - std::atan(View.YMin)) * 180 / kPi; }
float GxLightFrustum::GetRatioXY() const { return GetSizeX() / GetSizeY(); }
void GxLightFrustum::SetFovY(float degrees)
{
    // Builds a new perspective from the angle and passes on the present ratio and depths.
    View.SetPerspectiveFovY(ClampReal(degrees, 0.01f, 180), GetRatioXY(), View.ZNear, View.ZFar);
}

// Sets the width or the height of a view without perspective. Does nothing to a perspective view, because its width and
// height grow with the distance.
static void SetSize(bool isOrtho, float* min, float* max, float size)
{
    if (!isOrtho) return;
    // The centre stays in place: the range from -1 to 3 has its centre at 1, so a size of 2 gives
    // 0 to 2. It has to be computed before either end changes.
    const float centre = (*min + *max) / 2;
    *min = centre - size / 2;
    *max = centre + size / 2;
}

// Changes the width only, so the value of RatioXY changes with it.
void GxLightFrustum::SetSizeX(float size) { SetSize(View.IsOrtho, &View.XMin, &View.XMax, size); }
void GxLightFrustum::SetSizeY(float size) { SetSize(View.IsOrtho, &View.YMin, &View.YMax, size); }
