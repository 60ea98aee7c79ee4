/*
 * Reduces a picture of shine to one brightest point per block of 8 x 8 pixels, in two passes. The
 * scene is drawn first and fills kPixels on request; the pass OfRow then writes kRows, and OfBlock
 * reads that to write kBlocks. At the end, Draw calls the renderer once more without trees, so
 * that it can add flares. The order of these steps is fixed, since each reads what the one before
 * has written.
 */
#include "scene/effects/colour/flares.h"

#include "plug/shading/device_level.h"
#include "scene/effects/fx_nod.h"
#include "system/machine/graphics_adapter.h"

MW_CLASS_TABLE(CSceneFxFlares) = {
    .ClassId = 0x0A038000,
    .Factory = MwNew<CSceneFxFlares>,
    .Members = {
        FIELD(FlarePerBlock),
    },
};

// kPixels holds how much each point of the picture shines. kRows holds the brightest of eight pixels that lie side by
// side, and kBlocks the brightest of eight such rows. kRows and kBlocks also tell where the brightest pixel lies.
enum : u32 { kPixels, kRows, kBlocks };
// The entries stand in the order of the enum, whose values serve as indices for GetBitmap and the
// samplers. Each pass shrinks one side by 8: from 256 x 256 to 32 x 256, then to 32 x 32.
static constexpr SFxTarget kTargets[] = {
    { .Label = "FxFlares PixelPixel",
      .Mul = 0,
      .NbComp = 1,
      .ColorDepth = CPlugBitmap::kColor16b,
      .IsFloat = true,
      .FixedSize = { 256, 256 } },
    { .Label = "FxFlares FlarePixel",
      .Mul = 0,
      .NbComp = 2,
      .ColorDepth = CPlugBitmap::kColor16b,
      .IsFloat = true,
      .FixedSize = { 32, 256 } },
    { .Label = "FxFlares FlareFlare", .Mul = 0, .ColorDepth = CPlugBitmap::kColor32b, .FixedSize = { 32, 32 } },
};
// clang-format off
static constexpr SFxProgram::FLines kTapBody = {
    "Output.Position = mul(v.Position, KvzVisualPrCamera)",
    "for (int i=0; i<8; i++) {",
    "\tOutput.TexCoords[i] = v.TexCoord0 + i*TcOffset",
    "}",
};
// Spreads eight texture coordinates along x, one texel of the 256 apart, so that they cover one
// row of a block.
static constexpr SFxProgram kRowVertices = {
    .IsPixel = false,
    .Version = "1_1",
    .Input = {"float2 TexCoord0 : TEXCOORD0"},
    .Output = {"float2 TexCoords[8] : TEXCOORD0"},
    .Declarations = {"float4x4 KvzVisualPrCamera", "float2 TcOffset = float2(1.f/256.f, 0)"},
    .Body = kTapBody,
};
// The same along y: kRows is still 256 texels high.
static constexpr SFxProgram kBlockVertices = {
    .IsPixel = false,
    .Version = "1_1",
    .Input = {"float2 TexCoord0 : TEXCOORD0"},
    .Output = {"float2 TexCoords[8] : TEXCOORD0"},
    .Declarations = {"float4x4 KvzVisualPrCamera", "float2 TcOffset = float2(0, 1.f/256.f)"},
    .Body = kTapBody,
};
static constexpr SFxProgram kBrightestOfRow = {
    .Input = {"float2 TexCoords[8] : TEXCOORD0"},
    .Output = {"float4 Color0 : COLOR0"},
    .Declarations = {"sampler2D MapSpecIntens"},
    .Body = {
        "Output.Color0 = 0",
        "for (int i=0; i<8; i++) {",
        "\tfloat2 Tc = v.TexCoords[i]",
        "\tfpart SpecIntens = tex2D(MapSpecIntens, Tc)",
        "\tif (SpecIntens>Output.Color0.y) {",
        "\t\tOutput.Color0.x = i/15.f",
        "\t\tOutput.Color0.y = SpecIntens+0.01",
        "\t}",
        "}",
    },
};
// Takes x over from the winning row, adds the row's own place as y, and keeps the shine in alpha.
// Another 0.01 is added here, so a shine of 0.50 arrives as 0.52.
static constexpr SFxProgram kBrightestOfBlock = {
    .Input = {"float2 TexCoords[8] : TEXCOORD0"},
    .Output = {"float4 Color0 : COLOR0"},
    .Declarations = {"sampler2D MapSpecIntPos"},
    .Body = {
        "Output.Color0 = 0",
        "for (int i=0; i<8; i++) {",
        "\tfloat2 Tc = v.TexCoords[i]",
        "\tfpart2 SpecIntPos = tex2D(MapSpecIntPos, Tc)",
        "\tif (SpecIntPos.y>Output.Color0.a) {",
        "\t\tOutput.Color0.x = SpecIntPos.x",
        "\t\tOutput.Color0.y = i/15.f",
        "\t\tOutput.Color0.a = SpecIntPos.y+0.01",
        "\t}",
        "}",
    },
};
// clang-format on
static constexpr SFxPass kPasses[] = {
    { .Label = "OfRow",
      .Samplers = { { kPixels, CPlugBitmapApply::Replace, CPlugBitmapSampler::Point } },
      .PixelProgram = &kBrightestOfRow,
      .VertexProgram = &kRowVertices },
    { .Label = "OfBlock",
      .Samplers = { { kRows, CPlugBitmapApply::Replace, CPlugBitmapSampler::Point } },
      .PixelProgram = &kBrightestOfBlock,
      .VertexProgram = &kBlockVertices },
};

bool CSceneFxFlares::CanBeActive() const
{
    // A level other than 0 skips the checks of settings, device and memory.
    return CSceneFxCompo::CanBeActive() &&
           (m_Level != 0 || (ArePostEffectsEnabled() && SPlugDeviceLevel::GetCurrent().Major > 2 &&
                             GraphicsAdapter.VideoMemoryMB >= 50));
}

void CSceneFxFlares::CreateBitmaps() { AddBitmaps(kTargets); }
void CSceneFxFlares::CreateShaders() { AddShaders(kPasses); }

bool CSceneFxFlares::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (!GetShader(1)) return false;
    // Requested before PassInputOn, because the scene is drawn there.
    target.BitmapRequests.push_back({ target.kShine, GetBitmap(kPixels), 0 });
    nod.PassInputOn(target);
    if (!target.AreEffectsDrawn) return true;
    target.DrawFullScreen(GetBitmap(kRows), *GetShader(0), kDrawFlags);
    target.DrawFullScreen(GetBitmap(kBlocks), *GetShader(1), kDrawFlags);
    SHmsDrawParams params = nod.GetDrawParams();
    // Without this, the last call could clear the picture that is already in the destination.
    params.Flags &= ~params.kClears;
    target.DrawTrees(target.CurrentEffectDestination, {}, params); // no trees: the renderer only adds its flares
    return true;
}
