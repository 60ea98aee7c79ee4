/*
 * Adds a glow around the bright parts of the picture. Draw copies the picture, filters the copy,
 * shrinks the result by 4, blurs it, and joins it with the copy in a last pass, either plainly or
 * radially around a centre. The settings come from one or two data objects mixed by DataBlend, so
 * Datas must not be empty when Draw runs; OnArchiveRead sees to that after loading.
 */
#include "scene/effects/colour/bloom.h"

#include "core/chunk_rows.h"
#include "scene/effects/colour/bloom_programs.h"
#include "scene/effects/colour/glare.h"
#include "scene/effects/fx_nod.h"

// clang-format off
MW_CLASS_TABLE(CSceneFxBloom) = {
    .ClassId = 0x0A03B000,
    .Factory = MwNew<CSceneFxBloom>,
    .Members = {
        FIELD(BlurSize, SET(SetBlurSize)),
        FIELD_AS(Intensity, BloomIntensity, .Min = 0, .Max = 1),
        FIELD(DataBlend, .Min = 0, .Max = 1),
        VALUE(bool, DualData, GET(IsDualData), SET(SetDualData)),
        NODE(Datas, CSceneFxBloomData, .Access = kRead, .ElementName = "Data"),
        FIELD(RadialInput),
        FIELD(RadialIntens, .Min = 0, .Max = 1),
        FIELD(m_RadialProjQuality),
        FIELD(RadialRadius2d),
        FIELD(RadialRadius3d),
        FIELD(RadialOffset2d),
        FIELD(RadialOffset3d),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldData(archive, false))},
        {0x001, kReadOnly, RUNS(it.ReadOldData(archive, true))},
        {0x002, kSaved, RUNS(DoFields(archive, it.BlurSize, it.BloomIntensity); archive.DoNodList(&it.Datas))},
    },
};
// clang-format on

enum : u32 { kCopy, kHigh, kGlow };
// The order is that of the enum above, since the bitmaps are fetched by its values. The Div of the
// glow matches the 4 that Downsample is given.
static constexpr SFxTarget kTargets[] = {
    { .Label = "Bloom_Copy", .ColorDepth = CPlugBitmap::kColor32b },
    { .Label = "Bloom_High", .NbComp = 3, .ColorDepth = CPlugBitmap::kColor32b },
    { .Label = "Bloom_Glow", .Div = 4, .NbComp = 3, .ColorDepth = CPlugBitmap::kColor32b },
};
enum : u32 { kHighPass, kFinal, kFinalAsRays };
static constexpr SFxPass kPasses[] = {
    { .Label = "HighPass", .Samplers = { { kCopy } }, .PixelProgram = &kBloomHighPass },
    { .Label = "Final", .Samplers = { { kCopy, 0 }, { kGlow, 3 } }, .PixelProgram = &kBloomFinal },
    { .Label = "FinalRadial", .Samplers = { { kCopy, 0 }, { kGlow, 3 } }, .PixelProgram = &kBloomFinalRadial },
};

void CSceneFxBloom::ReadOldData(CClassicArchive& archive, bool hasMin)
{
    const CMwNodRef<CSceneFxBloomData> data = new CSceneFxBloomData;
    DoFields(archive, BlurSize, data->HighInvExponent, data->FakeHdrExponent);
    // Only the second of the two old chunks holds this value, between the exponent and the
    // intensity; for the first, the default stays.
    if (hasMin) DoFields(archive, data->FakeHdrMin);
    DoFields(archive, BloomIntensity);
    Datas = { data };
}

void CSceneFxBloom::OnArchiveRead()
{
    std::erase(Datas, nullptr);
    if (Datas.empty()) Datas = { new CSceneFxBloomData };
}

void CSceneFxBloom::SetDualData(bool isDual)
{
    // Cutting the list to one first means that a second call with true does not add a third
    // object; it replaces the second with a fresh one.
    Datas.resize(1);
    if (isDual) Datas.push_back(new CSceneFxBloomData);
}

bool CSceneFxBloom::CanBeActive() const { return ArePostEffectsEnabled(); }

void CSceneFxBloom::CreateBitmaps() { AddBitmaps(kTargets); }
void CSceneFxBloom::CreateShaders() { AddShaders(kPasses); }

bool CSceneFxBloom::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    const bool isRadial = RadialInput != None && target.Camera;
    CPlugShaderApply *const highPass = GetShader(kHighPass), *const last = GetShader(isRadial ? kFinalAsRays : kFinal);
    if (!highPass || !last) return false;

    CSceneFxBloomData data;
    // With a single data object the index is 0, so it is mixed with itself and DataBlend changes
    // nothing.
    data.SetLerp(*Datas.front(), *Datas[Datas.size() > 1], DataBlend);
    // The 0.001 keeps an exponent of 0 from dividing by zero; it gives 1000 instead.
    SetGpuParam(*highPass, "HighExponent", { 1 / (std::fabs(data.HighInvExponent) + 0.001f) });
    const float most = std::clamp(BloomIntensity * Intensity, 0.f, 1.f);
    const float least = std::clamp(data.FakeHdrMin * most, 0.f, 1.f);
    // If the product of the intensities is 0.5 and FakeHdrMin is 0.2, the span sent is 0.4 and the
    // least value 0.1.
    SetGpuParam(*last, "HdrExp_HdrRemapS_HdrRemapT", { data.FakeHdrExponent, most - least, least });
    if (isRadial) SetGlareConstants(*last, *target.Camera);

    nod.RenderInputTo(target, GetBitmap(kCopy));
    if (target.AreEffectsDrawn) {
        target.DrawFullScreen(GetBitmap(kHigh), *highPass, kDrawFlags);
        target.Downsample(*GetBitmap(kGlow), *GetBitmap(kHigh), 4, 1);
        target.Blur(*GetBitmap(kGlow), { .Radius = float(std::clamp(BlurSize, 1u, kLargestFxBlurRadius)) });
    }
    DrawFullScreen(target, *last);
    return true;
}

void CSceneFxBloom::SetGlareConstants(const CPlugShader& shader, const CHmsCamera& camera)
{
    if (RadialInput == In3d) {
        const GmVec3 center = GmVec3(RadialOffset3d).MultIso4(camera.ViewIso);
        const SFxGlare glare = ProjectGlare(center, RadialRadius3d, camera.Projection, m_RadialProjQuality);
        // The projected values overwrite the 2d settings, so the code below treats both kinds of
        // input alike.
        RadialRadius2d = glare.Radius;
        RadialOffset2d = glare.Center;
    }
    // A RadialRadius2d of 0.5 gives a radius of 0.25, and the intensity is scaled by its square,
    // 0.0625.
    const float radius = RadialRadius2d / 2;
    SetGpuParam(shader, "RadialRadius_Offset01_Intens",
                { radius, RadialOffset2d.x, RadialOffset2d.y, radius * radius * Intensity * RadialIntens });
}
