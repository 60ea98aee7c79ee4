/*
 * Works out the wind and the stream at a point of a scene. Update() reads the clock and sets the
 * wind's direction and the state of the tide, which GetWindAt() and GetStreamAt() then only read.
 * A wind starts from the wind fields, is scaled by WindGlobalIntensity and by puffs and lulls, and
 * is last weakened and turned by the blocker that shades the point most. A stream is blended from
 * two of the tide's four fields.
 */
#include "motion/wind/manager_meteo.h"

#include "core/gm/gm_real.h"
#include "core/hash.h"
#include "hms/zone.h"
#include "motion/frame.h"
#include "motion/wind/wind_blocker.h"

using SFlow = CMotionManagerMeteo::SFlow;

// clang-format off
MW_CLASS_TABLE(CMotionManagerMeteo) = {
    .ClassId = 0x08052000,
    .Factory = MwNew<CMotionManagerMeteo>,
    .Members = {
        VALUE(CFastBuffer<CMotionWindBlocker*>, WindBlockers, GET(GetBlockers)),
        FIELD(WindGlobalDirection, .Min = -kPi, .Max = kPi, SET(SetBaseDirection)),
        FIELD(WindGlobalIntensity),
        FIELD(StreamGlobalIntensity),
        FIELD(BlockerDist),
        FIELD(TideIn01, .Min = 0, .Max = 1),
        FIELD(TideBlend, .Access = kRead, .Min = 0, .Max = 1),
        NODE(MeteoPuffLull, CMotionManagerMeteoPuffLull, .Access = kRead),
        FIELD(VariationsAmp),
        FIELD(VariationsTimeFactor),
        VALUE(CFuncKeysReal*, TideBlendFunc, GET(GetTideBlendFunc)),
    },
};

static CCurveRef MakeTideBlend()
{
    // The keys are hours of the tide. At hours 3, 6 and 9 the curve drops from 1 to 0, just when
    // GetStreamAt() moves on to the next quarter. At 2.999 the stream is wholly that of field 1,
    // and at 3 it starts from field 1 with a blend of 0, so it does not jump.
    return MakeCurve({{0, 0}, {0.5f, 0.5f}, {1, 0.666f}, {2.999f, 1}, {3, 0}, {5, 0.333f}, {5.5f, 0.5f}, {5.999f, 1},
                      {6, 0}, {6.5f, 0.5f}, {7, 0.666f}, {8.999f, 1}, {9, 0}, {11, 0.333f}, {11.5f, 0.5f}, {12, 1}});
}
// clang-format on

static SFlow Sample(const GmField2Base* field, GmVec2 point)
{
    if (!field) return {};
    const auto [length, angle] = field->GetVector(point);
    return { length, angle };
}

static SFlow BlendWinds(const GmField2Base* from, const GmField2Base* to, float weight, GmVec2 point)
{
    const SFlow a = Sample(from, point), b = Sample(to, point);
    const float turn = from && to ? weight : to ? 1 : 0; // if one wind is missing, the other gives the direction
    return { a.Intensity + (b.Intensity - a.Intensity) * weight, AngleLerp(a.Direction, b.Direction, turn) };
}

// Returns by how much gusts have turned the wind. The wind turns from one random angle to the next, each time for 40
// seconds. The same 60 angles come again and again. A day has 36 such rounds, so the wind does not jump at midnight.
static float GetGustAngle(u32 timeMs)
{
    constexpr u32 kTurnMs = 40'000, kAngleCount = 60;
    constexpr float kMaxAngle = 15 * kPi / 180;
    const auto getAngle = [](u32 turn) { return (float(HashNat32(turn % kAngleCount)) / 0x1p31f - 1) * kMaxAngle; };
    // The end of one turn is the start of the next, so the angle has no jumps. At 100,000 ms, turn
    // 2 is half over, and the result lies midway between angles 2 and 3.
    const float from = getAngle(timeMs / kTurnMs), to = getAngle(timeMs / kTurnMs + 1);
    return from + (to - from) * float(timeMs % kTurnMs) / kTurnMs;
}

CMotionManagerMeteo::CMotionManagerMeteo() : m_TideBlendByHour(MakeTideBlend())
{
    m_Commands.AddFastCall(MwBind<&CMotionManagerMeteo::Update>(*this), kMomentMeteo);
    m_Commands.AddFastCall(MwBind<&CMotionManagerMeteo::UpdatePuffDisplay>(*this), kMomentContainers);
    m_Commands.EnableCommands();
}

void CMotionManagerMeteo::AddManaged(CMotionManaged& motion)
{
    // The list holds plain pointers, which GetWindAt() follows, so a blocker has to be removed
    // before it is destroyed.
    if (auto* const blocker = NodAs<CMotionWindBlocker>(&motion)) m_Blockers.push_back(blocker);
}

void CMotionManagerMeteo::RemoveManaged(CMotionManaged& motion) { std::erase(m_Blockers, &motion); }

void CMotionManagerMeteo::SetZone(CHmsZone* zone)
{
    m_Zone = zone;
    if (!MeteoPuffLull) MeteoPuffLull = new CMotionManagerMeteoPuffLull;
    if (!zone) MeteoPuffLull->SetScene(nullptr);
}

CHmsZone* CMotionManagerMeteo::GetZone() const { return m_Zone.Get(); }

void CMotionManagerMeteo::SetClockSource(CMwNod* source, SMwBoundMethod<u32> getTimeMs)
{
    m_ClockSource = source;
    m_GetTimeMs = getTimeMs;
}

void CMotionManagerMeteo::Update()
{
    if (!m_ClockSource) return;
    const u32 now = m_GetTimeMs();
    if (HasGusts || HasVariations) {
        // GetPuffDirection() starts from m_MeanDirection, so this has to come first.
        m_MeanDirection = m_BaseDirection;
        WindGlobalDirection = GetPuffDirection(now) + (HasVariations ? GetDirectionVariation(now) : 0);
    }
    constexpr s64 kTideHours = 12, kTideMs = kTideHours * 3'600'000;
    // `%` keeps the sign of a negative number, so a time before the origin needs the second step:
    // one hour before it, -1 becomes 11 of 12 hours.
    TideIn01 = float(((s64(now) - TideOriginMs) % kTideMs + kTideMs) % kTideMs) / kTideMs;
    // The last milliseconds of a tide round up to 1 as a float. GetStreamAt() would then give the
    // stream of field 1, although the tide has only just reached field 0.
    if (TideIn01 >= 1) TideIn01 = 0;
    TideBlend = m_TideBlendByHour->Evaluate(TideIn01 * kTideHours);
    if (MeteoPuffLull) MeteoPuffLull->UpdateWind(now, GetPuffDirection(now));
}

void CMotionManagerMeteo::UpdatePuffDisplay()
{
    if (!m_ClockSource || !MeteoPuffLull) return;
    const u32 now = m_GetTimeMs();
    // Adds nothing to a scene whose wind has no puffs and lulls.
    MeteoPuffLull->SetScene(MeteoPuffLull->FuncPuffLull ? Scene.Get() : nullptr);
    MeteoPuffLull->UpdateDisplay(now, GetPuffDirection(now));
}

float CMotionManagerMeteo::GetPuffDirection(u32 timeMs) const
{
    return m_MeanDirection + (HasGusts ? GetGustAngle(timeMs) : 0);
}

float CMotionManagerMeteo::GetDirectionVariation(u32 timeMs) const
{
    using std::sin;
    const float b = float(timeMs) * 0.001f / VariationsTimeFactor;
    // With a VariationsTimeFactor of 0, the default, `b` is infinite or NaN, and its sines would
    // make the wind's direction NaN.
    if (!IsRealValid(b)) return 0;
    const float wave =
        0.3f * sin(2 * b) + sin(sin(b) * sin(3 * (b + 7))) + 0.5f * sin(sin(8.47f * b) + sin(0.8f * b) + 6 * b);
    return wave * VariationsAmp * kPi / 180;
}

SFlow CMotionManagerMeteo::GetFieldWind(GmVec2 point) const
{
    if (!StreamFields[0]) return {};
    // A direction of -100 degrees gives 1.11 quadrants. The winds for 90 and 135 degrees are then
    // blended, with a weight of 0.22 for the second. The range includes 4, which the modulo below
    // takes back to quadrant 0.
    const float quadrants = ClampReal(WrapRealToRange(-WindGlobalDirection, 0, 2 * kPi) / (kPi / 2), 0, 4);
    const u32 quadrant = u32(quadrants) % 4;
    const float share = quadrants - std::floor(quadrants);
    const GmField2Base *first = AxisWindFields[quadrant].get(), *last = AxisWindFields[(quadrant + 1) % 4].get();
    const GmField2Base* const diagonal = DiagonalWindFields[quadrant].get();
    if (!diagonal) return BlendWinds(first, last, share, point);
    return share < 0.5f ? BlendWinds(first, diagonal, 2 * share, point)
                        : BlendWinds(diagonal, last, 2 * share - 1, point);
}

CMotionManagerMeteo::SWind CMotionManagerMeteo::GetWindAt(GmVec2 point, const CMotionWindBlocker* ownBlocker) const
{
    SFlow withoutPuffsAndBlockers = GetFieldWind(point);
    withoutPuffsAndBlockers.Intensity *= WindGlobalIntensity;
    SWind wind{ withoutPuffsAndBlockers, withoutPuffsAndBlockers };
    if (MeteoPuffLull) wind.Intensity *= MeteoPuffLull->GetWindFactor(point);

    float factor = 1;
    const CMotionWindBlocker* strongest = nullptr;
    // Shadows do not add up: if two blockers leave 0.6 and 0.8 of the wind, the point gets 0.6. A
    // NaN fails the comparison and is passed over.
    for (const CMotionWindBlocker* blocker : m_Blockers) {
        if (blocker == ownBlocker) continue;
        const float windLeft = blocker->ComputeShading(point, wind.Intensity * BlockerDist, wind.Direction);
        if (windLeft < factor) factor = windLeft, strongest = blocker;
    }
    if (!strongest) return wind;
    constexpr float kLeastFactor = 0.01f;
    factor = std::max(factor, kLeastFactor);
    wind.Intensity *= factor;
    wind.Direction = strongest->Deflect(wind.Direction, factor);
    return wind;
}

SFlow CMotionManagerMeteo::GetStreamAt(GmVec2 point) const
{
    if (!StreamFields[0]) return {};
    const u32 quarter = u32(ClampReal(TideIn01, 0, 1) * 4);
    const auto streamOf = [&](u32 field) {
        const auto [intensity, direction] = Sample(StreamFields[field % 4].get(), point);
        return GmVec2{ std::sin(direction), std::cos(direction) } * intensity;
    };
    // Blending vectors lets opposite streams cancel out: two of equal strength give still water
    // halfway, where blended angles would give a full stream from the side.
    const GmVec2 from = streamOf(quarter), stream = from + (streamOf(quarter + 1) - from) * TideBlend;
    return { std::sqrt(Dot(stream, stream)) * StreamGlobalIntensity, std::atan2(stream.x, stream.y) };
}
