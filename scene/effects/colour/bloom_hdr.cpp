/*
 * Makes the glow by shrinking the picture into a chain of smaller copies, blurring them and
 * summing them back up into the largest one. Draw passes the input on, settles the frame's values
 * in PrepareFrameSettings, then runs DrawAllLevels, the streaks and the heat distortion before it
 * adds the glow to the target. The steps hand pictures to each other through bitmaps with fixed
 * indices, so their order matters: the streak source and the heat map are taken from the first
 * level before it is blurred. CreateBitmaps and CreateShaders must add their entries in the order
 * of the index enums.
 */
#include "scene/effects/colour/bloom_hdr.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "scene/effects/colour/bloom_hdr_programs.h"
#include "scene/effects/fx_nod.h"
#include "system/config/config_display.h"

// clang-format off
#define BLUR_SIZE(name, level) VALUE(u32, name, .Access = kRead, GET(GetBlurSizeOfLevel<level>))

// SET names the setter of an entry, such as SetDownCount, which clamps, or SetDistorEnable, which
// calls Rebuild on a change. The blur sizes of the five levels are computed and can only be read.
// Chunk 0x001 is only read, while 0x002 stores the same three shaders.
MW_CLASS_TABLE(CSceneFxBloomHdr) = {
    .ClassId = 0x0A07F000,
    .Factory = MwNew<CSceneFxBloomHdr>,
    .Members = {
        FIELD(BloomIntensUseCurve),
        FIELD(BloomIntensity),
        FIELD(MinIntensInBloomSrc),
        FIELD(DownCount, SET(SetDownCount)),
        FIELD(PreDown4x4_Else2x2, SET(SetPreDown4x4)),
        FIELD(BlurSizeDown1_2x2, SET(SetBlurSize)),
        BLUR_SIZE(BlurSizeDown1, 0),
        BLUR_SIZE(BlurSizeDown2, 1),
        BLUR_SIZE(BlurSizeDown3, 2),
        BLUR_SIZE(BlurSizeDown4, 3),
        BLUR_SIZE(BlurSizeDown5, 4),
        FIELD(BlurSizeScaleByLevel),
        FIELD(BlurCenterOverEdges),
        FIELD(UpScale),
        FIELD(UpScaleAlpha),
        FIELD(BlurTexAddress),
        FIELD(UseFakedFlares),
        FIELD(LensDirtIntens, .Min = 0, .Max = 1),
        FIELD(StreaksIntensity),
        FIELD(StreaksAttenuation, .Min = 0, .Max = 1),
        FIELD(StreaksSrcMin, .Min = 0, .Max = 1),
        FIELD(StreaksRotationCount),
        FIELD(StreaksRotation, .Min = 0, .Max = 360),
        FIELD(StreaksPassCount),
        NODE(FuncIntensAtHdrNorm, CFuncKeysReal, SET(SetIntensityCurve)),
        NODE(ShaderBloomSelectFilterDown2, CPlugShaderApply),
        NODE(ShaderBloomSelectFilterDown4, CPlugShaderApply),
        NODE(ShaderDistorImageSpace, CPlugShaderApply, SET(SetPart<&Self::ShaderDistorImageSpace>)),
        NODE(ShaderDistorGetDepthIntens, CPlugShaderApply),
        NODE(ShaderDistorAtDepth, CPlugShaderApply),
        FIELD(DistorEnable, SET(SetDistorEnable)),
        FIELD(DistorPeriodTime),
        FIELD(DistorRedSelectRatio, .Min = 0, .Max = 2),
        FIELD(DistorUseDepth),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.BloomIntensity, it.DownCount, it.BlurSizeDown1_2x2, it.BlurSizeScaleByLevel,
                               it.BlurCenterOverEdges, it.UpScale)},
        {0x001, kReadOnly, RUNS(it.ShaderDistorImageSpace.ArchiveNod(archive);
                                it.ShaderDistorGetDepthIntens.ArchiveNod(archive);
                                it.ShaderDistorAtDepth.ArchiveNod(archive))},
        {0x002, kSaved, STORES(it.ShaderDistorImageSpace, it.ShaderDistorGetDepthIntens, it.ShaderDistorAtDepth)},
        {0x003, kSaved, STORES(it.ShaderBloomSelectFilterDown2, it.ShaderBloomSelectFilterDown4,
                               it.FuncIntensAtHdrNorm)},
    },
};
// clang-format on

enum : u32 { kDown, kStreakSource = 5, kWork, kBlurred, kStreaks, kCurve, kHeat, kDistorted = 15 };
static constexpr const char* kLevelLabels[] = { "Bloom_Down1", "Bloom_Down2", "Bloom_Down3", "Bloom_Down4",
                                                "Bloom_Down5" };
// These take the indices from kHeat on, so level i of the heat is at kHeat + i, just as level i of
// the glow is at kDown + i.
static constexpr const char* kHeatLabels[] = { "DistorDI_Down1", "DistorDI_Down2", "DistorDI_Down3", "DistorDI_Down4",
                                               "DistorDI_Down5" };
// In this order they become kStreakSource, kWork, kBlurred and kStreaks.
static constexpr const char* kStreakLabels[] = { "StSrc", "StWork_Src", "StWork_Dst", "StWork_Acc" };

enum : u32 { kCombine, kSelectStreaks, kStreakBlur, kLastStreakBlur };
// Indexed by the enum above. The two streak blurs differ only in label and blending: the second
// adds to what its target already holds.
static constexpr SFxPass kPasses[] = {
    { .Label = "Combine",
      .Samplers = { { kDown }, { kStreaks } },
      .PixelProgram = &kBloomCombine,
      .Blend = kBlendAdditive },
    { .Label = "StreakSource", .Samplers = { { kDown } }, .PixelProgram = &kBloomStreakSource },
    { .Label = "StreakBlur", .Samplers = { { kWork } }, .PixelProgram = &kBloomStreakBlur },
    { .Label = "StreakAdd", .Samplers = { { kWork } }, .PixelProgram = &kBloomStreakBlur, .Blend = kBlendAdditive },
};

static constexpr u32 kBloomNone = 0, kBloomHigh = 2; // values of FxBloomHdr in the display settings
static constexpr float kMaxIntensity = 0.4f;

void CSceneFxBloomHdr::ApplyStaticIntensities()
{
    BloomIntensity = s_BloomIntensity;
    StreaksIntensity = s_StreaksIntensity;
    StreaksAttenuation = s_StreaksAttenuation;
}

bool CSceneFxBloomHdr::IsAlwaysActive() const
{
    return CanBeActive() && GetDisplaySettings()->FxBloomHdr != kBloomNone;
}

bool CSceneFxBloomHdr::CanBeActive() const
{
    using SDevice = SHmsDeviceState;
    constexpr u32 kNeeded = SDevice::kHdrScene | SDevice::kBlendsFloats | SDevice::kDrawsFloats;
    // All three bits are needed, so the masked value is compared with the whole mask. Viewport is
    // tested first because the capabilities are read through it.
    return Viewport && (Viewport->Device.Caps & kNeeded) == kNeeded && GetDeviceLevel() >= 768 &&
           ArePostEffectsEnabled();
}

u32 CSceneFxBloomHdr::GetBlurSize(u32 level) const
{
    // A pixel of a 4x4 level covers twice the width of a 2x2 one, so the radius is halved,
    // rounding up: 15 becomes 8. The sum is done in 64 bits so that the largest u32 doesn't wrap
    // to 0.
    const double first = PreDown4x4_Else2x2 ? (u64(BlurSizeDown1_2x2) + 1) / 2 : BlurSizeDown1_2x2;
    // With a radius of 15 and a scale of 1.2, levels 0 to 3 get 15, 18, 22 and 26.
    const double size = std::nearbyint(std::pow(double(BlurSizeScaleByLevel), level) * first);
    constexpr u32 kOutOfRange = 0x80000000;
    // The cast to s32 is only defined below 2^31. Larger results and NaN fail the comparison and
    // give kOutOfRange, which BlurAndSumLevels then limits to kLargestFxBlurRadius.
    return std::fabs(size) < kOutOfRange ? u32(s32(size)) : kOutOfRange;
}

void CSceneFxBloomHdr::SetPreDown4x4(bool is4x4)
{
    // The size of the bitmaps depends on this flag, so a change needs a rebuild.
    // PrepareFrameSettings calls this in each frame, so an equal value must cost nothing.
    if (std::exchange(PreDown4x4_Else2x2, is4x4) != is4x4) Rebuild();
}

void CSceneFxBloomHdr::SetDistorEnable(bool isEnabled)
{
    if (std::exchange(DistorEnable, isEnabled) != isEnabled) Rebuild();
}

void CSceneFxBloomHdr::SetIntensityCurve(CFuncKeysReal* intensityByBrightness)
{
    FuncIntensAtHdrNorm = intensityByBrightness;
    UpdateCurveTexture();
}

static float GetLastTime(const CFuncKeysReal& curve)
{
    const u32 count = curve.GetKeyCount();
    return count ? curve.Track.Keys[count - 1].Time : 0;
}

static float GetMaximum(const CFuncKeysReal& curve)
{
    // Starting from 0 means that an empty or wholly negative curve gives 0, so callers that divide
    // by the result need their own lower limit.
    float largest = 0;
    for (const SCurveKey& key : curve.Track.Keys) largest = std::max(largest, key.Value);
    return largest;
}

void CSceneFxBloomHdr::UpdateCurveTexture()
{
    CPlugBitmap* const bitmap = GetBitmap(kCurve);
    // The curve can be set before the bitmaps exist. Nothing is lost then, because CreateBitmaps
    // calls this method again.
    if (!bitmap) return;
    const CFuncKeysReal* const curve = FuncIntensAtHdrNorm.Get();
    std::vector<u16> texels(curve ? 1024 : 1);
    for (size_t i = 0; i < texels.size(); ++i) {
        // The 1024 texels span the time from 0 to the last key, so texel 1023 falls exactly on
        // that key. Without a curve, a single texel holds the constant intensity.
        const float value = curve ? curve->Evaluate(GetLastTime(*curve) * float(i) / 1023) : BloomIntensity;
        // Maps 0 to 1 onto the full range of u16, so 0.5 becomes 32767. Limiting before the cast
        // keeps values above 1 from overflowing, and the test for > 0 turns negative values and
        // NaN into 0.
        texels[i] = value > 0 ? u16(std::min(value * 65535, 65535.f)) : 0;
    }
    SetFxTexels(*bitmap, texels);
}

void CSceneFxBloomHdr::CreateBitmaps()
{
    // The divisor of the first level. It doubles with each level, which gives 2, 4, 8, 16 and 32,
    // or 4 to 64 with the 4x4 start.
    const u32 first = PreDown4x4_Else2x2 ? 4 : 2;
    const auto addLevels = [&](const auto& labels, u32 componentCount, CPlugBitmap::EColorDepth depth) {
        for (u32 i = 0; i < kLevelCount; ++i)
            AddBitmap({ labels[i], 1, first << i, componentCount, depth, true }).SetRenderOption(true);
    };
    addLevels(kLevelLabels, 4, CPlugBitmap::kColor16b);
    for (const char* label : kStreakLabels) AddBitmap({ label, 1, first, 4, CPlugBitmap::kColor16b, true });
    AddBitmap({ .Label = "IntensAtHdrNorm", .Mul = 0, .ColorDepth = CPlugBitmap::kColor32b });
    UpdateCurveTexture();
    // The bitmaps for the heat come last, so leaving them out doesn't shift any other index. Later
    // code tests for kHeat and kDistorted before it uses them.
    if (!DistorEnable || !ShaderDistorImageSpace) return;
    addLevels(kHeatLabels, 2, CPlugBitmap::kColor32b);
    AddBitmap({ .Label = "Distor2d", .ColorDepth = CPlugBitmap::kColor16b, .IsFloat = true });
}

void CSceneFxBloomHdr::CreateShaders()
{
    AddShaders(kPasses);
    for (const u32 blur : { kStreakBlur, kLastStreakBlur }) {
        // Far samples of a streak often land outside the picture. The border mode keeps them from
        // repeating the pixels at the edge, which would smear those across the screen.
        CPlugBitmapApply& sampler = *GetShader(blur)->BitmapApply[0];
        sampler.TexAddressU = sampler.TexAddressV = EPlugTexAddress::BorderSM3;
        sampler.TexAddressW = EPlugTexAddress::Clamp;
    }
}

CSceneFxBloomHdr::SFrameSettings CSceneFxBloomHdr::PrepareFrameSettings(const CHmsTextureTarget& target)
{
    const CSystemConfigDisplay* const display = GetDisplaySettings();
    const bool isHigh = display && display->FxBloomHdr >= kBloomHigh;
    // Must come before the rest, because it can call Rebuild, and the lines below read the flag
    // and look up a bitmap.
    SetPreDown4x4(!isHigh);
    StreaksAttenuation = ClampReal(StreaksAttenuation, 0, 1);
    DistorRedSelectRatio = std::max(0.f, DistorRedSelectRatio);
    // Bloom and Streaks are limited separately: an intensity of 0.3 with Intensity at 2 would be
    // 0.6 and is cut to 0.4.
    const auto limit = [&](float intensity) {
        const float wanted = intensity * Intensity;
        return wanted > 0 ? std::min(wanted, kMaxIntensity) : 0; // NaN becomes 0
    };
    // LevelCount stays from 1 to 5 whatever DownCount holds, because kDown + 5 is already the
    // streak source. In DistortsByDepth, the cheap tests come first, so the two shaders are loaded
    // only if the rest allows their use.
    return {
        .Bloom = limit(BloomIntensity),
        .Streaks = limit(StreaksIntensity) * (PreDown4x4_Else2x2 ? 0.25f : 1),
        .LevelCount = std::clamp(DownCount, 1u, kLevelCount),
        .HasStreaks = isHigh && StreaksRotationCount > 0,
        .DistortsByDepth = DistorUseDepth && GetBitmap(kHeat) && target.DepthBitmap &&
                           ShaderDistorGetDepthIntens.GetOrLoad() && ShaderDistorAtDepth.GetOrLoad(),
    };
}

bool CSceneFxBloomHdr::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (!target.CurrentEffectDestination || !GetShader(kCombine)) return false;
    // Flares are drawn with the input only if UseFakedFlares is set and they were already on. The
    // old state is put back right after, so other effects don't notice.
    const bool hadFlares = std::exchange(Viewport->EnableLightFlares, UseFakedFlares && Viewport->EnableLightFlares);
    nod.PassInputOn(target);
    Viewport->EnableLightFlares = hadFlares;

    const SFrameSettings frame = PrepareFrameSettings(target);
    // The input has been passed on by now, so the picture is complete without a glow. Leaving here
    // at 0 also protects the later divisions by frame.Bloom.
    if (!target.AreEffectsDrawn || !(frame.Bloom > 0)) return true;
    DrawAllLevels(target, frame);
    // The combine pass samples kStreaks in either case. Without the clear, it would add streaks
    // left from an earlier frame.
    if (frame.HasStreaks)
        DrawStreaks(target);
    else
        Viewport->ClearBitmap(*GetBitmap(kStreaks), { 0, 0, 0, 1 }, 1);
    // Runs before the combine pass, so that the glow is added on top of the wavering picture and
    // isn't distorted itself.
    if (DistorEnable) DrawHeatDistortion(target, frame);

    CPlugShaderApply& combine = *GetShader(kCombine);
    // A value of 1 switches the dimming by alpha off in the combine program, since it then
    // interpolates from 1 to 1.
    const float least = FuncIntensAtHdrNorm && BloomIntensUseCurve ? MinIntensInBloomSrc : 1;
    // The program uses this logarithm to undo the intensities when it measures brightness. With
    // 0.02 for each, the sum is 0.04 and the value about 4.64.
    SetGpuParam(combine, "OutToInLog2_MinIntens", { -std::log2(frame.Streaks + frame.Bloom), least, 0, 1 });
    DrawFullScreen(target, combine);
    if (LensDirtIntens > 0.001f) target.DrawLensDirt(*GetBitmap(kDown), LensDirtIntens);
    return true;
}

// Draws the first level. The levels are copies of the picture, each half as wide and half as high as the one before.
// Together, they make the glow. The first level uses the intensity curve if the curve is switched on, and its shader
// can be loaded.
void CSceneFxBloomHdr::DrawFirstLevel(CHmsTextureTarget& target, const SFrameSettings& frame)
{
    auto& filter = PreDown4x4_Else2x2 ? ShaderBloomSelectFilterDown4 : ShaderBloomSelectFilterDown2;
    // The shader is loaded only if the curve is in use. Without it, the plain downsampling below
    // applies frame.Bloom as one intensity for all brightnesses.
    CPlugShaderApply* const shader = FuncIntensAtHdrNorm && BloomIntensUseCurve ? filter.GetOrLoad() : nullptr;
    if (!shader)
        return target.Downsample(*GetBitmap(kDown), *target.CurrentEffectDestination, PreDown4x4_Else2x2 ? 4 : 2,
                                 frame.Bloom);

    // Inverses of the curve's extent in time and value: a last key at 4 and a maximum of 0.5 give
    // 0.25 and 2. The lower limits avoid a division by 0 for an empty or flat curve.
    const GmVec4 range{ 1 / std::max(GetLastTime(*FuncIntensAtHdrNorm), 0.001f),
                        1 / std::max(GetMaximum(*FuncIntensAtHdrNorm), 0.001f) };
    SetGpuParam(*shader, "HdrNormMaxInv", range);
    SetGpuParam(*shader, "HdrNormMaxInv_ScaleAlpha", range);
    const GmVec2 scale = GetFxScaleToEvenSize(Viewport->GetSize());
    SetGpuParam(*shader, "TcScaleTrans", { scale.x, scale.y });
    SetFxBitmap(*shader, 0u, target.CurrentEffectDestination);
    SetFxBitmap(*shader, 1u, GetBitmap(kCurve));
    target.DrawFullScreen(GetBitmap(kDown), *shader, kDrawFlags);
}

void CSceneFxBloomHdr::DrawAllLevels(CHmsTextureTarget& target, const SFrameSettings& frame)
{
    DrawFirstLevel(target, frame);
    if (frame.DistortsByDepth) {
        // Nod can be used directly, because DistortsByDepth is true only after GetOrLoad has
        // succeeded for this shader.
        CPlugShaderApply& getHeat = *ShaderDistorGetDepthIntens.Nod;
        SetFxBitmap(getHeat, 0u, target.DepthBitmap);
        SetFxBitmap(getHeat, 1u, GetBitmap(kDown));
        SetGpuParam(getHeat, "InputScale_ScaleGB", { 1 / frame.Bloom, DistorRedSelectRatio, 0, 1 });
        target.DrawFullScreen(GetBitmap(kHeat), getHeat, kDrawFlags);
    }
    // Each level is made from the unblurred one before it, so the whole chain has to exist before
    // BlurAndSumLevels starts.
    for (u32 i = 1; i < frame.LevelCount; ++i) {
        target.Downsample(*GetBitmap(kDown + i), *GetBitmap(kDown + i - 1), 2, 1);
        if (frame.DistortsByDepth) target.Downsample(*GetBitmap(kHeat + i), *GetBitmap(kHeat + i - 1), 2, 1);
    }
    if (frame.HasStreaks) {
        CPlugShaderApply& select = *GetShader(kSelectStreaks);
        // Rescales from the intensity of the glow to that of the streaks and subtracts the
        // threshold. If the level holds the picture times 0.02, Streaks is 0.01 and StreaksSrcMin
        // is 1, a brightness of 3 gives 0.06 * 0.5 - 0.01 = 0.02, which is (3 - 1) * 0.01.
        SetGpuParam(select, "Scale_Trans", { frame.Streaks / frame.Bloom, -StreaksSrcMin * frame.Streaks, 0, 1 });
        target.DrawFullScreen(GetBitmap(kStreakSource), select, kDrawFlags);
    }
    BlurAndSumLevels(target, kDown, frame.LevelCount, UpScaleAlpha);
    if (frame.DistortsByDepth) BlurAndSumLevels(target, kHeat, frame.LevelCount, UpScale);
}

// Blurs each level and adds it to the next larger one, from the smallest to the first, which then has a weighted mean
// of all.
void CSceneFxBloomHdr::BlurAndSumLevels(CHmsTextureTarget& target, u32 firstBitmap, u32 count, float alphaScale) const
{
    // With 0 as the first argument, std::max also turns NaN into 0.
    const float colorScale = std::max(0.f, UpScale); // a negative scale could make the divisor `sum` 0
    alphaScale = std::max(0.f, alphaScale);
    float sum = 1, alphaSum = 1;
    for (u32 i = count; i-- > 0;) {
        // Only the last blur divides by the total weight. With a scale of 1.1 and four levels, the
        // sum grows from 1 to 2.1, 3.31 and 4.641, so the first level is multiplied by 1 / 4.641.
        // Alpha has its own sum because its scale can differ.
        const float scale = i ? 1 : 1 / sum, lastAlphaScale = i ? 1 : 1 / alphaSum;
        target.Blur(*GetBitmap(firstBitmap + i), { .Radius = float(std::min(GetBlurSize(i), kLargestFxBlurRadius)),
                                                   .CenterWeight = BlurCenterOverEdges,
                                                   .Scale = { scale, scale, scale, lastAlphaScale },
                                                   .AddressMode = u32(BlurTexAddress) });
        if (i == 0) return;
        // Adding before the larger level is blurred means that its blur also smooths the enlarged
        // pixels of the smaller one.
        target.AddUpsampled(*GetBitmap(firstBitmap + i - 1), *GetBitmap(firstBitmap + i),
                            { colorScale, colorScale, colorScale, alphaScale });
        sum = colorScale * sum + 1;
        alphaSum = alphaScale * alphaSum + 1;
    }
}

std::array<GmVec4, 8> GetFxStreakTaps(float angle, SHmsNat2 size, float attenuation, u32 pass)
{
    std::array<GmVec4, 8> taps;
    // The step in pixels is 1, 8 or 64 for passes 0 to 2. Together, three passes cover each
    // distance from 0 to 7 + 56 + 448 = 511 pixels once.
    const float reach = std::pow(float(taps.size()), float(pass)), count = float(taps.size());
    const GmVec2 step{ std::sin(angle) / float(std::max(size.x, 1u)) * reach,
                       std::cos(angle) / float(std::max(size.y, 1u)) * reach };
    // A sample's weight is the attenuation to the power of its distance in pixels / 8, so the
    // passes multiply to one smooth fall. In pass 1, sample 3 lies 24 pixels away and weighs 0.7^3
    // / 8, about 0.043.
    for (u32 i = 0; i < taps.size(); ++i)
        taps[i] = { step.x * float(i), step.y * float(i), std::pow(attenuation, reach / count * float(i)) / count };
    return taps;
}

void CSceneFxBloomHdr::DrawStreaks(CHmsTextureTarget& target) const
{
    constexpr u32 kMaxDirections = 64;
    constexpr float kFirstBlur = 7;
    target.Blur(*GetBitmap(kStreakSource),
                { .Radius = kFirstBlur, .CenterWeight = BlurCenterOverEdges, .AddressMode = u32(BlurTexAddress) });
    const u32 passCount = PreDown4x4_Else2x2 ? 2 : 3, divisor = PreDown4x4_Else2x2 ? 4 : 2;
    const float attenuation = PreDown4x4_Else2x2 ? StreaksAttenuation * StreaksAttenuation : StreaksAttenuation;
    const SHmsNat2 size{ Viewport->GetSize().x / divisor, Viewport->GetSize().y / divisor };
    const u32 directionCount = std::min(StreaksRotationCount, kMaxDirections);
    for (u32 direction = 0; direction < directionCount; ++direction) {
        // Spreads the directions evenly over a full circle and adds the rotation in degrees. With
        // six directions and a rotation of 33, direction 1 is at 60 + 33 = 93 degrees.
        const float angle = (2 * float(direction) / float(directionCount) + StreaksRotation / 180) * kPi;
        for (u32 pass = 0; pass < passCount; ++pass) {
            const bool isLast = pass + 1 == passCount;
            // The first direction overwrites kStreaks, which therefore needs no clearing, and the
            // later ones add to it.
            CPlugShaderApply& blur = *GetShader(isLast && direction > 0 ? kLastStreakBlur : kStreakBlur);
            CPlugBitmap& input = *GetBitmap(pass == 0 ? kStreakSource : kBlurred);
            SetGpuParam(blur, "SampleOffset_Weights", GetFxStreakTaps(angle, size, attenuation, pass));
            // The blur shaders sample kWork, so the input is swapped in there. This also lets the
            // middle pass write to kBlurred, whose former picture it is reading.
            Viewport->SwapBitmaps(input, *GetBitmap(kWork));
            target.DrawFullScreen(GetBitmap(isLast ? kStreaks : kBlurred), blur, kDrawFlags);
            // Swaps the picture back into kStreakSource, because the streaks in the next direction start from it.
            if (pass == 0) Viewport->SwapBitmaps(input, *GetBitmap(kWork));
        }
    }
}

void CSceneFxBloomHdr::DrawHeatDistortion(CHmsTextureTarget& target, const SFrameSettings& frame)
{
    CPlugShaderApply* const shader = (frame.DistortsByDepth ? ShaderDistorAtDepth : ShaderDistorImageSpace).GetOrLoad();
    // Returning here leaves the picture undistorted, and the glow is still added afterwards.
    if (!GetBitmap(kDistorted) || !shader || !target.Camera) return;
    SetFxBitmap(*shader, 0u, target.CurrentEffectDestination);
    SetFxBitmap(*shader, 1u, GetBitmap(frame.DistortsByDepth ? kHeat : kDown));

    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    // A period of 0 stops the animation and avoids a modulo by 0. With 40000, a time of 50000
    // gives 10000 and a phase of 0.25.
    const u32 now = core && DistorPeriodTime ? core->GetComputerTime() % DistorPeriodTime : 0;
    const float phase = float(now) / float(std::max(DistorPeriodTime, 1u));
    SetGpuParam(*shader, "InputScale_AnimIn01_ScaleGB", { 1 / frame.Bloom, phase, DistorRedSelectRatio, 1 });

    const GmFrustum& view = target.Projection;
    const float near = view.ZNear, far = std::max(view.ZFar, 1e-3f);
    const GmRect farthest = view.GetWindowAtDepth(far);
    const GmIso4& camera = target.Camera->Location;
    // MultMat3 only rotates, so the corner is relative to the camera, whose position goes to
    // EyeInWorld. From the corner at XMax and YMax, `across` leads to XMin and `down` to YMin.
    const GmVec3 corner = GmVec3{ farthest.XMax, farthest.YMax, far }.MultMat3(camera);
    const GmVec3 across = GmVec3{ -farthest.GetSize().x, 0, 0 }.MultMat3(camera);
    const GmVec3 down = GmVec3{ 0, -farthest.GetSize().y, 0 }.MultMat3(camera);
    const GmVec4 corners[] = { { corner.x, corner.y, corner.z, (far - near) / far },
                               { across.x, across.y, across.z, near / far },
                               { down.x, down.y, down.z, 1 } };
    SetGpuParam(*shader, "DeferredCamera", corners);
    SetGpuParam(*shader, "EyeInWorld", { camera.Transl.x, camera.Transl.y, camera.Transl.z, 1 });
    target.DrawFullScreen(GetBitmap(kDistorted), *shader, kDrawFlags);
    // Puts the distorted picture where the undistorted one was, without a copy.
    Viewport->SwapBitmaps(*GetBitmap(kDistorted), *target.CurrentEffectDestination);
}
