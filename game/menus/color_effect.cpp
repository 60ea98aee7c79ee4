#include "game/menus/color_effect.h"

#include "control/button.h"
#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "curve/gradient.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameMenuColorEffect) = {
    .ClassId = 0x03019000,
    .Factory = MwNew<CGameMenuColorEffect>,
    .Members = {
        NODE(ColorsBeam, CFuncFullColorGradient, .Access = kReadWrite | kAdd | kRemove, ADD(IgnoreBeam), SUB(IgnoreBeamRemoval)),
        FIELD(ColorPeriods),
        FIELD(BeamWidths),
        FIELD(InterWidths),
        FIELD(Period),
        FIELD(IsBeamColorEvolving),
        FIELD(IsBeamMoving),
        FIELD(IsMoveHalf),
        FIELD(IsMoveInverse),
        FIELD(IsColorEvolveHalf),
        FIELD(IsColorEvolveInverse),
        FIELD(ForceFirstColorWord),
        FIELD(ForceNoMove),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveBeams(archive))},
    },
};
// clang-format on

// the usual width of beams and gaps, and also the usual period of a colour, in seconds
static constexpr float kUsualWidth = 0.1f;

CGameMenuColorEffect::CGameMenuColorEffect() : m_GradientForLetter(new CFuncFullColorGradient) {}
CGameMenuColorEffect::~CGameMenuColorEffect() = default;

void CGameMenuColorEffect::OnCreate() { AddBeam(*CMwNodRef<CFuncFullColorGradient>(new CFuncFullColorGradient)); }

void CGameMenuColorEffect::AddBeam(CFuncFullColorGradient& gradient)
{
    ColorsBeam.emplace_back(&gradient);
    ColorPeriods.push_back(kUsualWidth);
    BeamWidths.push_back(kUsualWidth);
    InterWidths.resize(ColorsBeam.size() + 1, kUsualWidth);
}

// Returns an element of `list`, or the usual value if the list is too short. Lists can differ in length, because tools
// write them one by one.
static float ValueAt(const CFastArray<float>& list, size_t index)
{
    return index < list.size() ? list[index] : kUsualWidth;
}

// Files hold milliseconds.
static void DoSeconds(CClassicArchive& archive, float& seconds)
{
    u32 time = u32(ClampReal(seconds * 1000, 0, 4e9f));
    DoFields(archive, time);
    if (!archive.IsWriting) seconds = float(time) * 0.001f;
}

void CGameMenuColorEffect::ArchiveBeams(CClassicArchive& archive)
{
    archive.DoCount(&ColorsBeam, 4 * sizeof(u32));
    const size_t count = ColorsBeam.size();
    ColorPeriods.resize(count, kUsualWidth);
    BeamWidths.resize(count, kUsualWidth);
    InterWidths.resize(count ? count + 1 : 0, kUsualWidth);
    for (size_t i = 0; i < count; ++i) {
        DoFields(archive, ColorsBeam[i]);
        DoSeconds(archive, ColorPeriods[i]);
        DoFields(archive, BeamWidths[i], InterWidths[i]);
    }
    if (count) DoFields(archive, InterWidths[count]);
    DoSeconds(archive, Period);
    DoFields(archive, IsBeamColorEvolving, IsBeamMoving, IsMoveHalf, IsMoveInverse, IsColorEvolveHalf,
             IsColorEvolveInverse, ForceFirstColorWord, ForceNoMove);
}

// The running effect.

namespace {

struct SParamColorEffect : SParamEffect {
    // The smallest and the largest x of the control. As x grows to the left, the player sees `Left` on the right.
    float Left = -1, Right = 1;
    // The distance from `Left` to where the beams begin: now, and at both ends of their way. The beams set out at `To`,
    // or at `From` if IsMoveInverse is set.
    float Offset = 0, From = 0, To = 0;
    std::vector<float> Borders;   // 0, then the ends of gap, beam, gap, beam, ..., gap
    std::vector<float> Positions; // how far each beam is in its gradient, from 0 to 1
};

// Returns a value that goes from 0 to 1 and back to 0 while `progress` goes from 0 to 1.
float Return(float progress) { return progress < 0.5f ? 2 * progress : 2 - 2 * progress; }

} // namespace

bool CGameMenuColorEffect::AcceptsControl(const CControlBase& control) const
{
    const auto* const button = NodAs<CControlButton>(&control);
    const bool showsIcon = button && button->DisplayType == EControlDisplayType::Icon;
    return !showsIcon && IsVisualControl(control);
}

std::unique_ptr<SParamEffect> CGameMenuColorEffect::NewParam(CControlBase&)
{
    return std::make_unique<SParamColorEffect>();
}

void CGameMenuColorEffect::OnStart(CControlBase& control, SParamEffect& param)
{
    auto& color = static_cast<SParamColorEffect&>(param);
    color.Offset = 0;
    color.Borders = { 0 };
    const auto add = [&](float width) { color.Borders.push_back(color.Borders.back() + width); };
    for (size_t i = 0; i < ColorsBeam.size(); ++i) {
        add(ValueAt(InterWidths, i));
        add(ValueAt(BeamWidths, i));
    }
    add(ValueAt(InterWidths, ColorsBeam.size()));
    OnTreesRebuilt(control, param);
    Evaluate(control, param, 0);
}

void CGameMenuColorEffect::OnTreesRebuilt(CControlBase& control, SParamEffect& param)
{
    auto& color = static_cast<SParamColorEffect&>(param);
    const GmBoxAligned box = control.ComputeBox();
    color.Left = box.IsEmpty() ? -1 : box.Min().x;
    color.Right = box.IsEmpty() ? 1 : box.Max().x;
    color.From = color.Right - color.Left;
    color.To = color.Borders.empty() ? 0 : -color.Borders.back();
}

bool CGameMenuColorEffect::Evaluate(CControlBase&, SParamEffect& param, float seconds)
{
    constexpr float kFirst = 0.00001f, kLast = 0.9999f;
    auto& color = static_cast<SParamColorEffect&>(param);
    const bool hasBegun = seconds >= kFirst;
    const auto getProgress = [&](float period) { return hasBegun ? ClampReal(seconds / period, 0, 1) : 0; };
    bool isFinished = hasBegun;
    if (IsBeamMoving) {
        const float progress = getProgress(Period);
        isFinished &= progress > kLast;
        const float way = IsMoveHalf ? progress : Return(progress);
        const auto [from, to] = IsMoveInverse ? std::pair(color.From, color.To) : std::pair(color.To, color.From);
        color.Offset = from + way * (to - from);
    }
    color.Positions.assign(ColorsBeam.size(), 0);
    if (IsBeamColorEvolving)
        for (size_t i = 0; i < ColorsBeam.size(); ++i) {
            const float progress = getProgress(ValueAt(ColorPeriods, i));
            isFinished &= progress > kLast;
            const float position = IsColorEvolveHalf ? progress : Return(progress);
            color.Positions[i] = IsColorEvolveInverse ? 1 - position : position;
        }
    return isFinished;
}

GmVec4 CGameMenuColorEffect::GetBeamColor(u32 beam, const SParamEffect& param, const GmVec4& letter) const
{
    const auto& positions = static_cast<const SParamColorEffect&>(param).Positions;
    const CFuncFullColorGradient* const source = beam < ColorsBeam.size() ? ColorsBeam[beam].Get() : nullptr;
    if (!source) return letter;
    CFuncFullColorGradient& gradient = *m_GradientForLetter;
    for (const auto key : { &CFuncFullColorGradient::KeyFrameValue0, &CFuncFullColorGradient::KeyFrameValue1,
                            &CFuncFullColorGradient::KeyFrameValue2, &CFuncFullColorGradient::KeyFrameValue3 })
        gradient.*key = source->*key;
    gradient.KeyFramePos1 = source->KeyFramePos1;
    gradient.KeyFramePos2 = source->KeyFramePos2;
    if (ForceFirstColorWord) gradient.KeyFrameValue0 = { { letter.x, letter.y, letter.z }, letter.w };
    const SAlphaColor color = gradient.Evaluate(beam < positions.size() ? positions[beam] : 0);
    return { color.r, color.g, color.b, color.a };
}

GmVec4 CGameMenuColorEffect::ModulateColor(const SParamEffect& param, const GmVec4& color, float x) const
{
    const auto& sweep = static_cast<const SParamColorEffect&>(param);
    if (ForceNoMove) return GetBeamColor(0, param, color);
    const float place = x - sweep.Left - sweep.Offset;
    const auto& borders = sweep.Borders;
    if (borders.size() < 4 || !(place > borders.front() && place < borders.back())) return color;
    const auto next = std::ranges::find_if(borders, [place](float border) { return border > place; });
    const u32 index = u32(next - borders.begin());
    const u32 beam = index / 2 - 1; // the index of the beam at `place`; in a gap: of the beam before the gap, if any
    if (index % 2 == 0) return GetBeamColor(beam, param, color);
    const GmVec4 before = index == 1 ? color : GetBeamColor(beam, param, color);
    const GmVec4 after = index == borders.size() - 1 ? color : GetBeamColor(beam + 1, param, color);
    return GmVec4().SetLerp(before, after, (place - next[-1]) / (next[0] - next[-1]));
}
