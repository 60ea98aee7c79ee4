/*
 * Builds the HLSL text of small image programs and wraps each in a shader. `MakeImageShader` binds
 * the given images under the names from `GetSamplers`, the same names that `WriteImageProgram`
 * declares and the lines of `GetBody` read, so these three have to agree. Harmonics reads no image
 * and is the one kind that also gets a vertex program here.
 */
#include "hms/lightmap/compute/pass_programs.h"

#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/gpu/program_text_builder.h"

namespace {

using enum EHmsImageProgram;
using Builder = SGpuProgramTextBuilder;
using Lines = std::vector<std::string_view>;

constexpr std::string_view kToSrgb = "Output.Color.rgb = GetSrgbFromLinearLQ(Output.Color.rgb)";
constexpr std::string_view kCopy = "Output.Color = tex2D(MapLightSum, v.TcSrc)";

bool SumsDirections(EHmsImageProgram kind) { return kind == SumDirections || kind == SumDirectionsToSrgb; }

// The order counts: `MakeImageShader` gives image i the name at place i, so directional images
// must come as Tx, Ty, Tz.
Lines GetSamplers(EHmsImageProgram kind)
{
    if (kind == Harmonics) return {};
    if (SumsDirections(kind)) return { "MapLightSumBumpTx", "MapLightSumBumpTy", "MapLightSumBumpTz" };
    return { "MapLightSum" };
}

Lines GetBody(EHmsImageProgram kind, bool averagesDirections)
{
    switch (kind) {
    case Copy:
        return { kCopy };
    case CopyToSrgb:
        return { kCopy, kToSrgb };
    case Harmonics:
        return { "Output.Color.rgb\t= AmbientCoefSH.rgb", "Output.Color.a\t= 0" };
    // The bound of 0.01 avoids a division by a tiny alpha. Red 0.6 with alpha 0.5 becomes red 1.2
    // with alpha 1, while alpha 0.005 clears the texel.
    case Normalise:
        return { "fpart4 LightSum = tex2D(MapLightSum, v.TcSrc)",
                 "if (LightSum.a>0.01) {",
                 "  Output.Color.rgb = LightSum.rgb/LightSum.a",
                 "  Output.Color.a   = 1",
                 "} else {",
                 "  Output.Color.rgba = 0",
                 "}" };
    // The same number goes to all four channels: red 0.32 with alpha 0.5 gives 0.64, so 0.8 is
    // written.
    case LightWeights:
        return { "fpart4 LightSum = tex2D(MapLightSum, v.TcSrc)",
                 "if (LightSum.a>0.01) {",
                 "  float Weight = saturate(LightSum.r/LightSum.a)",
                 "  Output.Color = sqrt(Weight)",
                 "} else {",
                 "  Output.Color.rgba = 0",
                 "}" };
    default:
        break;
    }
    // Only the divisor of the colour depends on the flag. Red 0.6 in all three images sums to 1.8,
    // which gives 0.6 or, with the root of 3, about 1.04.
    Lines lines = { "Output.Color = tex2D(MapLightSumBumpTx, v.TcSrc)",
                    "Output.Color+= tex2D(MapLightSumBumpTy, v.TcSrc)",
                    "Output.Color+= tex2D(MapLightSumBumpTz, v.TcSrc)", "Output.Color.a /= 3.f",
                    averagesDirections ? "Output.Color.rgb /= 3.f" : "Output.Color.rgb /= sqrt(3)" };
    // The conversion comes last because it reads the finished output, and the sum has to be made
    // of linear values.
    if (kind == SumDirectionsToSrgb) lines.push_back(kToSrgb);
    return lines;
}

} // namespace

void WriteImageProgram(CPlugFilePHlsl& program, EHmsImageProgram kind, bool averagesDirections)
{
    Builder builder;
    builder.AutoSemicolon = true;
    builder.Begin(program, "2_0");
    if (kind != Harmonics) builder.SetTexCoordSemantic(Builder::kInputTable, 0, 1, "TcSrc");
    builder.AddSemantic(Builder::kOutputTable, EPlugVertexUsage::Color0, "Color");
    builder.CurrentSection = Builder::kDeclarations;
    if (kind == Harmonics) builder.AddLine("const float4 AmbientCoefSH=0");
    for (const std::string_view sampler : GetSamplers(kind)) builder.AddLine("sampler2D " + std::string(sampler));
    builder.CurrentSection = Builder::kBody;
    for (const std::string_view line : GetBody(kind, averagesDirections)) builder.AddLine(line);
    builder.Build();
}

// No matrix is applied: the position is negated in x and y and shifted by the z and w of the
// constant, and depth is fixed at 0.5.
void WriteHarmonicsVertexProgram(CPlugFileVHlsl& program)
{
    Builder builder;
    builder.AutoSemicolon = true;
    builder.Begin(program, "1_1");
    for (const auto table : { Builder::kInputTable, Builder::kOutputTable })
        builder.AddSemantic(table, EPlugVertexUsage::Position);
    builder.CurrentSection = Builder::kDeclarations;
    builder.AddLine("const float4 KvzRasterRenderSize_Inv");
    builder.CurrentSection = Builder::kBody;
    builder.AddLine("Output.Position.x\t=-v.Position.x - KvzRasterRenderSize_Inv.z")
        .AddLine("Output.Position.y\t=-v.Position.y + KvzRasterRenderSize_Inv.w")
        .AddLine("Output.Position.z\t= 0.5")
        .AddLine("Output.Position.w\t= 1")
        .Build();
}

CMwNodRef<CPlugShaderApply> MakeImageShader(EHmsImageProgram kind, std::span<const CMwNodRef<CPlugBitmap>> images,
                                            bool averagesDirections)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    const Lines samplers = GetSamplers(kind);
    // Surplus images are ignored, and with too few images the last samplers get no bitmap.
    for (size_t i = 0; i < std::min(samplers.size(), images.size()); ++i)
        shader->AddBitmapApply(images[i], CPlugBitmapApply::Replace, 0)->Name = CMwId(samplers[i]);
    const CMwNodRef<CPlugFilePHlsl> pixels = new CPlugFilePHlsl;
    WriteImageProgram(*pixels, kind, averagesDirections);
    shader->SetPassPixelShader(0, pixels.Get());
    if (kind != Harmonics) return shader;
    const CMwNodRef<CPlugFileVHlsl> vertices = new CPlugFileVHlsl;
    WriteHarmonicsVertexProgram(*vertices);
    shader->SetPassVertexShader(0, vertices.Get());
    return shader;
}
