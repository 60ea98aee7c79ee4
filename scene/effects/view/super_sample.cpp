/*
 * Averages many slightly different drawings of the scene into one smooth picture.
 * StartAccumulation lays out the samples, DrawSample renders one, Accumulate adds it to a
 * floating-point sum, and ShowSum brings the sum to the target when it is complete. m_Sample and
 * m_GridPass tell which sample comes next; in progressive mode they run on from one picture to the
 * next, with one sample drawn per call. Bitmaps and shaders are found by number, so the enums must
 * follow the order of their creation.
 */
#include "scene/effects/view/super_sample.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_2d.h"
#include "hms/view/camera_scope.h"
#include "plug/shading/device_level.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/soft_lights.h"
#include "scene/effects/view/super_sample_programs.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneFxSuperSample) = {
    .ClassId = 0x0A035000,
    .Factory = MwNew<CSceneFxSuperSample>,
    .Chunks = {
        {0x000, kSaved, STORES(it.m_Settings.Grid.x, it.m_Settings.Grid.y, it.m_NeedsFloat32Sum, it.m_Settings.SoftLights,
                               it.m_LightDivisor, it.m_LightDirectionSets)},
        {0x001, kSaved, STORES(it.m_AlphaDither, it.m_Settings.SphereLight)},
        {0x002, kReadOnly, STORES(OldNod())},
    },
};
// clang-format on

enum : u32 { kColor, kSum, kSumOfRightEye, kNewSum };
// The numbers run on through both tables below. Those from kFirst on exist only if m_BlendsFloats
// is false.
enum : u32 { kAddSample, kAddFiltered, kResolve, kResolveRight, kFirst, kNext, kNextRight };
static constexpr SFxPass kPasses[] = {
    { .Label = "Add", .Samplers = { { kColor } }, .PixelProgram = &kAccumulateProgram, .Blend = kBlendAdditive },
    { .Label = "AddFiltered",
      .Samplers = { { kColor } },
      .PixelProgram = &kAccumulateFilteredProgram,
      .Blend = kBlendAdditive },
    { .Label = "Resolve", .Samplers = { { kSum } }, .PixelProgram = &kResolveProgram },
    { .Label = "ResolveRight", .Samplers = { { kSumOfRightEye } }, .PixelProgram = &kResolveProgram },
};
// Further passes for devices that cannot blend into floating-point textures.
static constexpr SFxPass kPassesWithoutBlending[] = {
    { .Label = "First", .Samplers = { { kColor } }, .PixelProgram = &kAccumulateProgram },
    { .Label = "Next", .Samplers = { { kColor }, { kSum } }, .PixelProgram = &kAccumulateWithSourceProgram },
    { .Label = "NextRight",
      .Samplers = { { kColor }, { kSumOfRightEye } },
      .PixelProgram = &kAccumulateWithSourceProgram },
};

float SSceneFxSuperSampleSettings::GetLodBias() const
{
    // The smallest side of both grids decides: 4 x 4 and 8 x 8 give -2. The lower limit of 1 turns
    // an empty grid into a bias of 0 instead of a logarithm of zero.
    return -std::log2(float(std::max(std::min({ Grid.x, Grid.y, LensGrid.x, LensGrid.y }), 1u)));
}

bool SSceneFxSuperSampleSettings::IsHeavy() const
{
    // The product is formed as a double because it could overflow 32 bits.
    const auto area = [](SHmsNat2 grid) { return double(grid.x) * grid.y; };
    // With one pass, 11 x 11 = 121 samples are not heavy, but 12 x 12 = 144 are.
    return PassCount * std::max(area(Grid), area(LensGrid)) > 125;
}

SHmsNat2 SSceneFxSuperSampleSettings::GetGridFor(const CHmsCamera& camera) const
{
    // A lens that is tiny compared to its focus distance blurs nothing visible, so the normal grid
    // is enough.
    return Lens && camera.DofLensSize / camera.DofFocusZ > 1e-6f ? LensGrid : Grid;
}

// The flag is stored in the chunk as well, but it follows from the settings and is worked out anew
// after reading.
void CSceneFxSuperSample::OnArchiveRead() { m_NeedsFloat32Sum = m_Settings.IsHeavy(); }

bool CSceneFxSuperSample::CanBeActive() const
{
    return CSceneFxCompo::CanBeActive() && SPlugDeviceLevel::GetCurrent().Major > 2;
}

// All samples together show finer textures than one picture could, so the effect asks for more detailed textures.
void CSceneFxSuperSample::OnActiveChanged(bool isActive)
{
    if (Viewport) Viewport->SetTextureLodBias(isActive ? m_Settings.GetLodBias() : 0);
}

void CSceneFxSuperSample::SetSettings(const SSceneFxSuperSampleSettings& settings)
{
    m_Settings = settings;
    const bool neededFloat32Sum = std::exchange(m_NeedsFloat32Sum, settings.IsHeavy());
    // The depth of the sum bitmaps is fixed when they are created, so a change of precision needs
    // a rebuild. The samples gathered so far belong to the old settings and are dropped in either
    // case.
    if (m_NeedsFloat32Sum != neededFloat32Sum) Rebuild();
    ResetAccumulation();
}

void CSceneFxSuperSample::CreateBitmaps()
{
    using SDevice = SHmsDeviceState;
    const u32 caps = Viewport->Device.Caps;
    u32 needed = SDevice::kBlendsFloats;
    if (m_NeedsFloat32Sum) needed |= SDevice::kBlendsFloats32;
    // All the needed capabilities must be there: a 32-bit sum takes both flags.
    m_BlendsFloats = (caps & needed) == needed;
    AddBitmap("Color", GetSceneBitmap(caps & SDevice::kHdrScene ? 1 : 0));
    const auto depth = m_NeedsFloat32Sum ? CPlugBitmap::kColor32b : CPlugBitmap::kColor16b;
    for (const char* label : { "FxSS Accum0", "FxSS Accum1", "FxSS Accum2" }) {
        // With blending, the colour bitmap and two sums are enough. Without it, a third sum is
        // needed, because a pass cannot read the old sum from the bitmap it writes to.
        if (m_BlendsFloats && GetBitmaps().size() == kNewSum) break;
        CPlugBitmap& sum = AddBitmap({ .Label = label, .ColorDepth = depth, .IsFloat = true });
        sum.SetTexFilter(0);
        sum.SetRenderRequireBlending(m_BlendsFloats);
    }
}

void CSceneFxSuperSample::CreateShaders()
{
    AddShaders(kPasses);
    if (!m_BlendsFloats) AddShaders(kPassesWithoutBlending);
}

u32 CSceneFxSuperSample::GetGridPassCount() const
{
    constexpr u32 kMaxPasses = 1024;
    // A count of 0 still draws one pass.
    return std::clamp(m_Settings.PassCount, 1u, kMaxPasses);
}

bool CSceneFxSuperSample::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (!GetShader(kResolve) || !GetBitmap(kColor) || !target.Camera || !target.Camera->Zone) return false;
    if (!target.AreEffectsDrawn) {
        nod.RenderInputTo(target, GetBitmap(kColor));
        DrawFullScreen(target, *GetShader(kResolve));
        return true;
    }
    CHmsCamera& camera = *target.Camera;
    // A progressive sum is begun anew only when the counters have come round to 0; otherwise each
    // call makes a whole picture of its own.
    if (!m_Settings.Progressive || (m_GridPass == 0 && m_Sample == 0)) StartAccumulation(camera);
    const CHmsCameraRestorer restorer(camera);
    camera.SubSampleEnable = true;
    camera.SubSampleGrid = m_Grid.Size;

    // The lights stay changed until the end of Draw, where the destructor of CFxSoftLights
    // restores them.
    std::optional<CFxSoftLights> lights;
    if (m_Settings.SoftLights)
        lights.emplace(*camera.Zone, m_Grid.Size, m_Settings.SphereLight, m_LightDirectionSets.Get());
    // Strengthened lights could exceed what a colour bitmap without real numbers can hold. The
    // scene is drawn darker by the largest factor, and the accumulation multiplies by it again.
    m_LightDivisor = lights && !GetBitmap(kColor)->HoldsReals() ? lights->GetLargestIntensityFactor() : 1;
    target.LightDivisor = m_LightDivisor;
    SetBrightnessConstants(target);
    m_Dithered.clear();
    // A 4 x 4 grid with two passes takes 32 drawings in one call, or 32 calls in progressive mode.
    for (u32 i = m_Settings.Progressive ? 1 : GetGridPassCount() * m_Grid.GetCount(); i > 0; --i)
        DrawSample(nod, target, lights ? &*lights : nullptr);
    ShowSum(target);
    target.LightDivisor = target.DofLensScale = 1;
    return true;
}

void CSceneFxSuperSample::StartAccumulation(const CHmsCamera& camera)
{
    ResetAccumulation();
    m_Grid = SFxSampleGrid(m_Settings.GetGridFor(camera));
    m_LensOffsets.clear();
    if (m_Settings.Lens) {
        m_LensOffsets.resize(std::min(m_Grid.GetCount(), kMaxLensOffsets));
        GmDiskSamples(m_LensOffsets);
    }
    m_Filter.reset();
    // The weights of a filter add up to 1 over the cells of one grid, so a second pass would count
    // everything twice.
    if (!m_Settings.Lens && !m_Settings.FilterOff && GetGridPassCount() == 1 && u32(m_Settings.FilterKind) < 10)
        m_Filter.emplace(m_Grid, m_Settings.FilterKind, m_Settings.Filter);
}

// A bright spot that only one sample shows would flicker, so the brightness of samples is limited. Where there are many
// samples, the limit is higher.
void CSceneFxSuperSample::SetBrightnessConstants(CHmsTextureTarget& target) const
{
    const float count = float(GetGridPassCount() * m_Grid.GetCount());
    // At exposure 0, 16 samples keep the limit of 5, while 1024 samples raise it to about 20.
    const float inputMax =
        InputMaxOverride > 0.99f ? InputMaxOverride : 5 * std::max(1.f, count / 255 / std::exp2(target.Exposure));
    for (const SShader& shader : GetShaders()) {
        SetGpuParam(*shader.Shader, "InputMax", { inputMax, 0, 0, 1 });
        // Samples are divided by their count as they are added, so the finished sum is already the
        // mean.
        SetGpuParam(*shader.Shader, "OutScale", { m_LightDivisor / count, 0, 0, 1 });
    }
    if (m_Grid.GetCount() > 1) target.InputMax = inputMax;
}

void CSceneFxSuperSample::DrawSample(CSceneFxNod& nod, CHmsTextureTarget& target, CFxSoftLights* lights)
{
    CHmsCamera& camera = *target.Camera;
    camera.SubSampleIndex = m_Grid.Cells[m_Sample];
    if (lights) {
        lights->Turn(m_Sample);
        target.RefreshLights();
    }
    // Sample 0 is drawn with the shaders' own alpha limits, because CollectDithered finds the
    // shaders only after it.
    if (m_Sample > 0) DitherAlpha();

    SHmsDrawParams params = nod.GetDrawParams();
    params.Flags |= params.kOneOfSeveralSamples;
    // The background has to be darkened like the lit scene, or the later multiplication would make
    // it too bright.
    if (m_LightDivisor > 1.01f) params.ClearColor = params.ClearColor * (1 / m_LightDivisor);
    if (m_LensOffsets.empty()) {
        nod.RenderInputTo(target, GetBitmap(kColor), &params);
    } else {
        const CHmsCameraRestorer restorer(camera);
        // If there are more samples than offsets, the offsets are used again from the start.
        MoveInLens(camera, m_LensOffsets[m_Sample % m_LensOffsets.size()]);
        target.DofLensScale = 1.375f / std::sqrt(float(m_Grid.GetCount()));
        nod.RenderInputTo(target, GetBitmap(kColor), &params);
    }
    if (m_Sample == 0 && m_AlphaDither) CollectDithered();
    Accumulate(target);

    // the other eye has to draw this sample, too, before the next sample begins
    if (m_Settings.Progressive && target.NextShowsSameMoment) return;
    // After the last sample of the last pass, both counters are 0 again. ShowSum reads this as a
    // complete picture.
    if (++m_Sample < m_Grid.GetCount()) return;
    m_Sample = 0;
    if (++m_GridPass == GetGridPassCount()) m_GridPass = 0;
}

// Moves the camera within the lens, and its window the other way, so that what is in focus stays where it is.
void CSceneFxSuperSample::MoveInLens(CHmsCamera& camera, GmVec2 offset)
{
    const GmFrustum& view = camera.Projection;
    const float focus = std::max(camera.DofFocusZ, 0.01f), slope = camera.DofLensSize / (2 * focus);
    // The window shifts by `slope` per unit of depth, so both movements cancel at the depth reach
    // / slope. With a lens of 0.2, a focus of 10 and a view 1 high, slope is 0.01 and reach 0.102,
    // and points at depth 10.2 stay in place.
    const float reach = slope * (focus + camera.DofLensSize / (view.YMax - view.YMin));
    GmIso4 location = camera.Location;
    location.Transl += (location.GetAxisX() * offset.x + location.GetAxisY() * offset.y) * reach;
    camera.SetLocationNow(location);
    GmRect window = view.GetWindowAtDepth(1);
    camera.Projection.SetRect(window.Map({ .Offset = offset * -slope }));
}

void CSceneFxSuperSample::CollectDithered()
{
    for (CPlugShader* shader : Viewport->GetUsedShaders()) {
        auto* const apply = NodAs<CPlugShaderApply>(shader);
        // Shaders that let every alpha value pass have no limit to vary. The original limit is
        // noted for ShowSum to put back.
        if (apply && apply->BlendFlags.AlphaCmpPass != CPlugShaderApply::Always)
            m_Dithered.push_back({ apply, u8(apply->BlendFlags.AlphaRef) });
    }
}

// Changes from sample to sample how opaque a texel must be to be drawn. In the mean of all samples, what is half opaque
// is then half transparent.
void CSceneFxSuperSample::DitherAlpha() const
{
    const float share = float(m_Sample) / float(m_Grid.GetCount());
    for (const SDithered& dithered : m_Dithered) {
        const float own = float(dithered.AlphaRef) / 255;
        const bool isHalf = dithered.AlphaRef >= 126 && dithered.AlphaRef <= 128;
        // The limit varies around its own value and stays between 0 and 1: 64 moves between 0 and
        // about 0.5, while 0 and 255 do not move. Limits around the middle simply follow the share
        // of samples.
        const float alpha = isHalf ? share : own + (1 - 2 * std::fabs(own - 0.5f)) * (share - 0.5f);
        Viewport->SetShaderAlpha(*dithered.Shader, u8(255 * std::clamp(alpha, 0.f, 1.f)));
    }
}

void CSceneFxSuperSample::Accumulate(CHmsTextureTarget& target)
{
    const bool isFirst = m_GridPass == 0 && m_Sample == 0, isRightEye = UsesSumOfRightEye(target);
    CPlugBitmap* const sum = GetBitmap(isRightEye ? kSumOfRightEye : kSum);
    // Without blending, the first sample overwrites the sum. Later ones are written together with
    // the old sum to kNewSum, and the swap makes this the current sum.
    if (!m_BlendsFloats) {
        if (isFirst) return target.DrawFullScreen(sum, *GetShader(kFirst), kDrawFlags);
        target.DrawFullScreen(GetBitmap(kNewSum), *GetShader(isRightEye ? kNextRight : kNext), kDrawFlags);
        return Viewport->SwapBitmaps(*sum, *GetBitmap(kNewSum));
    }
    if (isFirst) Viewport->ClearBitmap(*sum, {}, 1);
    if (m_Filter) {
        // The nine weights are padded with zeros to three rows of four, in running order: the
        // second row begins with weight 4, the third holds weight 8 and zeros. They carry the
        // light divisor, as OutScale does.
        std::array<float, 12> weights = {};
        std::ranges::copy(m_Filter->GetWeightsOf3x3Pixels(m_Grid.Cells[m_Sample]), weights.begin());
        std::array<GmVec4, 3> rows;
        for (u32 i = 0; i < 3; ++i)
            rows[i] =
                GmVec4{ weights[4 * i], weights[4 * i + 1], weights[4 * i + 2], weights[4 * i + 3] } * m_LightDivisor;
        SetGpuParam(*GetShader(kAddFiltered), "Weights", rows);
    }
    target.DrawFullScreen(sum, *GetShader(m_Filter ? kAddFiltered : kAddSample), kDrawFlags);
}

void CSceneFxSuperSample::ShowSum(CHmsTextureTarget& target)
{
    const bool isLastSample = m_GridPass + 1 == GetGridPassCount() && m_Sample + 1 == m_Grid.GetCount();
    // While another eye is still to come, DrawSample has not moved the counters on, so the last
    // sample is still the current one. In other cases, they have returned to 0.
    const bool isComplete =
        m_Settings.Progressive && target.NextShowsSameMoment ? isLastSample : m_GridPass == 0 && m_Sample == 0;
    target.LacksSamples = !isComplete;
    if (!isComplete) return;
    CPlugShaderApply& resolve = *GetShader(UsesSumOfRightEye(target) ? kResolveRight : kResolve);
    // SetBrightnessConstants gave this shader the scale of a single sample, too, but the sum is
    // already divided.
    SetGpuParam(resolve, "OutScale", { 1, 1, 1, 1 });
    DrawFullScreen(target, resolve);
    // DitherAlpha changed the shaders themselves, so they get their noted limits back.
    for (const SDithered& dithered : m_Dithered) Viewport->SetShaderAlpha(*dithered.Shader, dithered.AlphaRef);
}

bool CSceneFxSuperSample::UsesSumOfRightEye(const CHmsTextureTarget& target) const
{
    // In progressive mode, the sums of both eyes grow side by side over several pictures.
    // Otherwise one eye is finished before the next begins, and a single sum serves both.
    return m_Settings.Progressive && target.EyePass != 0;
}
