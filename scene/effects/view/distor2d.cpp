/*
 * Shifts the pixels of the input picture by offsets from a distortion bitmap, then draws a solid
 * over the result; either of the two is enough for the effect. CreateBitmaps and CreateShaders
 * fill the slots that Draw uses: the picture, the distortion and one shader, which distorts or
 * merely copies. Draw has the input rendered into the picture bitmap, draws that through the
 * shader to the destination and puts the solid on top.
 */
#include "scene/effects/view/distor2d.h"

#include "core/chunk_rows.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/device_level.h"
#include "scene/effects/fx_nod.h"

MW_CLASS_TABLE(CSceneFxDistor2d) = {
    .ClassId = 0x0A07B000,
    .Factory = MwNew<CSceneFxDistor2d>,
    .Members = {
        NODE(BitmapDistor, CPlugBitmap, SET(SetPart<&Self::BitmapDistor>)),
        FIELD(DistorScale),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.BitmapDistor.ArchiveNod(archive); DoFields(archive, it.DistorScale))},
        {0x001, kSaved, STORES(it.BitmapDistor, it.DistorScale)},
    },
};

// These indexes follow the order in which CreateBitmaps adds the bitmaps. The samplers of both
// passes use them too, so a change of order must be made in both places.
enum : u32 { kPicture, kDistortion };
static constexpr SFxTarget kTarget = { .Label = "SFxDistor2d", .NbComp = 3 };
// clang-format off
static constexpr SFxProgram kVertexProgram = {
    .IsPixel = false,
    .Version = "1_1",
    .Input = {"float4 TexCoord0 : TEXCOORD0"},
    .Output = {"float2 TexCoord0 : TEXCOORD0", "float2 TexCoord1 : TEXCOORD1"},
    .Declarations = {"const float4x4 KvzVisualPrCamera", "const float4x2 KvzVTexCoordToTexCoord1"},
    .Body = {
        "Output.Position = mul(v.Position, KvzVisualPrCamera)",
        "Output.TexCoord0 = v.TexCoord0",
        "Output.TexCoord1 = mul(v.TexCoord0, KvzVTexCoordToTexCoord1)",
    },
};
// A sample from 0 to 1 becomes an offset from -1 to 1. With a sample of 0.75 and a DistorScale of
// 0.1, the lookup moves by 0.1 * (0.75 * 2 - 1) = 0.05 in texture coordinates.
static constexpr SFxProgram kPixelProgram = {
    .Input = {"float2 TexCoord0 : TEXCOORD0", "float2 TexCoord1 : TEXCOORD1"},
    .Output = {"float4 Color\t: COLOR0"},
    .Declarations = {"sampler2D MapBump", "sampler2D MapCamera", "float DistorScale = 1.f"},
    .Body = {
        "float2\tTcCamera = v.TexCoord1",
        "TcCamera += DistorScale*(tex2D(MapBump, v.TexCoord0)*2-1)",
        "Output.Color = tex2D(MapCamera, TcCamera)",
    },
};
// clang-format on
static constexpr SFxPass kCopy = { .Label = "Copy",
                                   .Samplers = { { kPicture, CPlugBitmapApply::Replace, CPlugBitmapSampler::Point } } };
static constexpr SFxPass kDistort = { .Label = "Distort",
                                      .Samplers = { { kDistortion, CPlugBitmapApply::Replace },
                                                    { kPicture, CPlugBitmapApply::Replace,
                                                      CPlugBitmapSampler::Point } },
                                      .PixelProgram = &kPixelProgram,
                                      .VertexProgram = &kVertexProgram };

std::span<const u32> CSceneFxDistor2d::GetLeastDeviceLevels() const
{
    static constexpr u32 kLevels[] = { 512 };
    return kLevels;
}

bool CSceneFxDistor2d::CanBeActive() const
{
    return CSceneFxCompo::CanBeActive() && SPlugDeviceLevel::GetCurrent().Major >= 3 && (BitmapDistor || m_SolidOnTop);
}

void CSceneFxDistor2d::CreateBitmaps()
{
    CPlugBitmap& picture = AddBitmap(kTarget);
    // The slot is added even if there is no distortion bitmap; CreateShaders then finds null in it
    // and chooses the copy.
    AddBitmap("Distortion", BitmapDistor.GetOrLoad());
    if (!m_SolidOnTop || !m_SolidOnTop->GetTree()) return;
    for (const CPlugTree* tree : m_SolidOnTop->GetTree()->GetHierarchy())
        if (const CPlugShader* const shader = tree->GetShader()) SetFxBitmap(*shader, "ToDistor", &picture);
}

void CSceneFxDistor2d::CreateShaders() { AddShader(GetBitmap(kDistortion) ? kDistort : kCopy); }

static bool HasSprites(CPlugSolid* solid)
{
    if (!solid || !solid->GetTree()) return false;
    for (const CPlugTree* tree : solid->GetTree()->GetHierarchy()) {
        const auto* const sprites = dynamic_cast<const CPlugVisualSprite*>(tree->Visual.Get());
        if (sprites && sprites->GetVertexCount() > 0) return true;
    }
    return false;
}

bool CSceneFxDistor2d::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    // Without a distortion bitmap the shader only copies, so there is something to add only if the
    // solid has a sprite with vertices.
    if (!GetShader(0) || (!GetBitmap(kDistortion) && !HasSprites(m_SolidOnTop.Get()))) return false;
    SetGpuParam(*GetShader(0), "DistorScale", { DistorScale });
    nod.RenderInputTo(target, GetBitmap(kPicture));
    DrawFullScreen(target, *GetShader(0));
    if (!target.AreEffectsDrawn || !m_SolidOnTop || !m_SolidOnTop->GetTree()) return true;
    SHmsDrawParams params = nod.GetDrawParams();
    // Clearing here would wipe out the picture that was just drawn to the same destination.
    params.Flags &= ~params.kClears;
    CPlugTree* const tree = m_SolidOnTop->GetTree();
    target.DrawTrees(target.CurrentEffectDestination, { &tree, 1 }, params);
    return true;
}
