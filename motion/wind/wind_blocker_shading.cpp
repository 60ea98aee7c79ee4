#include "core/gm/gm_real.h"
#include "motion/wind/wind_blocker.h"

// All vectors here are horizontal: their y is the world's z. Only SFrame has other axes, which depend on the wind. If
// the width or length of a zone is 0, the factor of this zone can be infinite or NaN. ComputeShading() then ignores it.

struct CMotionWindBlocker::SSituation {
    GmVec2 Ends[2], Point; // relative to the object's position, but along the axes of the world
    GmVec2 Along;          // the unit vector from Ends[0] to Ends[1]
    GmVec2 Wind;           // the wind as the moving object feels it, in knots
    float WindSpeed, WindAngle;
    float BowAngle;            // the angle between the felt wind and the bow; only set with UseNewWindShadowing
    float Scale;               // a factor for the lengths of shadow, turbulence and wake
    float WindAlong;           // the cosine between the segment and where the wind comes from
    float PointSide, WindSide; // signs: on which side of `Along` the point lies, and from which the wind comes
};

namespace {

constexpr float kTiny = 1e-5f;

float Square(float x) { return x * x; }
float Cross(GmVec2 a, GmVec2 b) { return a.x * b.y - a.y * b.x; }
GmVec2 Direction(float angle) { return { std::sin(angle), std::cos(angle) }; }
GmVec2 Between(GmVec2 a, GmVec2 b, float ratio) { return a + (b - a) * ratio; }

// Turns a vector from x towards y, by the angle whose sine and cosine are `by`.
GmVec2 Turn(GmVec2 v, GmVec2 by) { return { by.y * v.x - by.x * v.y, by.x * v.x + by.y * v.y }; }

// The segment and the point, turned so that a wind from the direction `windAngle` blows along the x axis.
struct SFrame {
    SFrame(const GmVec2 (&ends)[2], GmVec2 point, float windAngle)
    {
        const GmVec2 turn = Direction(windAngle + kPi / 2);
        Ends[0] = Turn(ends[0], turn);
        Ends[1] = Turn(ends[1], turn);
        Point = Turn(point, turn);
    }

    GmVec2 GetSpan() const { return Ends[1] - Ends[0]; }
    GmVec2 GetPointFrom(float ratio) const { return Point - Between(Ends[0], Ends[1], ratio); }
    bool IsDownwind(float ratio) const
    {
        const GmVec2 half = GetSpan() * (1 - ratio);
        return Cross(half.y < 0 ? half * -1 : half, GetPointFrom(ratio)) < 0;
    }
    // Widens the segment so that it also covers a second one, which stands across the wind.
    void Widen(float centerRatio, float length)
    {
        const GmVec2 center = Between(Ends[0], Ends[1], centerRatio);
        const bool isRising = Ends[1].y > Ends[0].y;
        GmVec2 &low = Ends[!isRising], &high = Ends[isRising];
        if (low.y > center.y - length / 2) low = { center.x, center.y - length / 2 };
        if (high.y < center.y + length / 2) high = { center.x, center.y + length / 2 };
    }

    GmVec2 Ends[2], Point;
};

// Returns how far the wind has recovered at `x` in a zone of this length, from 0 at its beginning to 1 at its end. Two
// parabolas meet at `center` times `length`, where the value is `centerValue`.
float Recovery(float x, float length, float center, float centerValue)
{
    if (std::fabs(x) < center * length) return centerValue * Square(x) / Square(center * length);
    if (std::fabs(x) >= length) return 1;
    return centerValue + (1 - Square(length - x) / Square(length * (1 - center))) * (1 - centerValue);
}

float FadeOut(float angle, float from, float to)
{
    return std::fabs(angle) > from ? (to - std::fabs(angle)) / (to - from) : 1;
}
float AboveBase(float value, float base) { return value * (1 - base) + base; }

} // namespace

CMotionWindBlocker::SSituation CMotionWindBlocker::Assess(GmVec2 point, float intensity, float direction) const
{
    constexpr float kKnots = 1.94384f; // knots in a metre per second
    const GmIso4 location = m_Object->GetLocation();
    const auto turned = [&](GmVec2 end) {
        const GmVec3 inSpace = GmVec3{ end.x, 0, end.y }.MultMat3(location);
        return GmVec2{ inSpace.x, inSpace.z };
    };
    SSituation at = {};
    at.Ends[0] = turned(Pos0);
    at.Ends[1] = turned(Pos1);
    at.Point = point - GmVec2{ location.Transl.x, location.Transl.z };
    const GmVec2 span = at.Ends[1] - at.Ends[0];
    if (const float length = std::sqrt(Dot(span, span)); length > kTiny) at.Along = span * (1 / length);

    at.Wind = Direction(direction) * (-kKnots * intensity) + Direction(-BoatHeading) * (-kKnots * BoatVelocity);
    at.WindSpeed = std::sqrt(Dot(at.Wind, at.Wind));
    at.WindAngle = std::atan2(-at.Wind.x, -at.Wind.y);
    at.Scale = 400 / Square(at.WindSpeed + 40);
    if (UseNewWindShadowing) {
        at.BowAngle = WrapRealToRange(BoatHeading + at.WindAngle, -kPi, kPi);
        const float ratio = (1 - SizeF7F3Ratio) * kKnots * intensity / 20 + 1.4f * SizeF7F3Ratio - 0.4f;
        at.Scale *= ratio <= SizeF7F3Ratio ? std::max(ratio, 0.8f) : SizeF7F3Ratio;
    }
    const GmVec2 upwind = Direction(at.WindAngle);
    at.WindAlong = Dot(upwind, at.Along);
    at.PointSide = Cross(span, at.Point);
    at.WindSide = Cross(span, upwind);
    return at;
}

float CMotionWindBlocker::ComputeShading(GmVec2 point, float intensity, float direction) const
{
    if (!IsEnabled || !m_Object) return 1;
    const SSituation at = Assess(point, intensity, direction);
    const bool isInLee = at.WindAlong < 0 || at.PointSide * at.WindSide < 0;
    float factor = 1;
    for (const float value :
         { isInLee ? GetFactorInShadow(at, direction) : GetFactorInTurbulence(at), GetFactorInWake(at) })
        if (value < factor) factor = value;
    return factor;
}

float CMotionWindBlocker::GetFactorInShadow(const SSituation& at, float direction) const
{
    SFrame frame(at.Ends, at.Point, at.WindAngle);
    const bool isWidened = HasSecondSegment && at.WindAlong < 0;
    if (isWidened) frame.Widen(SecondSegmentCenterRatio, SecondSegmentLength);
    const float origin = UseNewWindShadowing && !isWidened ? BlockerPosRatio : 0.5f;
    if (!frame.IsDownwind(origin)) return 1;

    const auto [x, y] = frame.GetPointFrom(origin);
    const float fromAhead = std::max(Dot(Direction(direction), at.Along), 0.f);
    const float width = std::fabs(frame.GetSpan().y) * (BlockerCoeffY + fromAhead * (BlockerCoeffYMax - BlockerCoeffY));
    const float length = BlockerCoeffX * Height * at.WindSpeed * at.Scale;
    const float recovery =
        ClampReal(BlockerBaseXMult * Recovery(x, length, BlockerBaseXCenter, BlockerBaseXCenterVal), 0, 1);
    const float along = recovery + BlockerValXCoeff * Square(x - BlockerOffsetX * length) / Square(length);
    const float rest = along < 1 ? (1 - along) / (recovery + 1 - along) : 1;
    return AboveBase(along + Square(y) * rest / Square(width), BlockerBase);
}

float CMotionWindBlocker::GetFactorInTurbulence(const SSituation& at) const
{
    const bool isNew = UseNewWindShadowing;
    if (isNew && std::fabs(at.BowAngle) >= TurbulenceMaxAwa) return 1;
    const float attack = std::acos(ClampReal(at.WindAlong, -1, 1)), mult = TurbulenceAngleDeviationMult;
    const float deviation = attack > kPi / 8 ? attack + (mult - 1) * (kPi / 4 - attack) : attack * mult;
    const SFrame frame(at.Ends, at.Point, at.WindAngle + (at.WindSide < 0 ? -deviation : deviation));
    const float origin = isNew ? TurbulencePosRatio : 0.5f;
    if (!frame.IsDownwind(origin)) return 1;

    const auto [x, y] = frame.GetPointFrom(origin);
    const float radius = TurbulenceCoeffX * Height * at.WindSpeed * at.Scale *
                         (isNew ? FadeOut(at.BowAngle, TurbulenceFadderAwa, TurbulenceMaxAwa) : 1);
    const float width = std::fabs(frame.GetSpan().y) * TurbulenceCoeffY;
    const float halfDepth = std::fabs(frame.GetSpan().x) / 2, center = radius - halfDepth;
    const float recovery =
        ClampReal(Recovery(x, center + radius, TurbulenceBaseXCenter, TurbulenceBaseXCenterVal), 0, 1);
    const float weight = x > 0 ? recovery : Square(x) / Square(halfDepth), floor = recovery * TurbulenceBaseXMult;
    const float along = isNew && radius <= kTiny ? 1 : Square(x - center) * weight / Square(radius) + floor;
    const float across = isNew && width <= kTiny ? 1 : Square(y) * (1 - floor) / Square(width);
    return AboveBase(along + across, TurbulenceBase);
}

// The wake begins at the object, and goes on in the direction from Pos1 to Pos0.
float CMotionWindBlocker::GetFactorInWake(const SSituation& at) const
{
    const float along = Dot(at.Point, at.Along), headwind = -Dot(at.Wind, at.Along);
    if (along >= 0 || headwind <= 0) return 1;
    float length = SillageCoeffX * Height * headwind * at.Scale, width = SillageCoeffY * Height;
    GmVec2 across{ at.Along.y, -at.Along.x };
    if (UseNewWindShadowing) {
        if (std::fabs(at.BowAngle) >= SillageMaxAwa) return 1;
        length *= FadeOut(at.BowAngle, SillageFadderAwa, SillageMaxAwa);
        if (at.PointSide * at.WindSide <= 0) width = SillageCoeffYRot * Height;
        if (float excess = std::fabs(at.BowAngle) - SillageRotAwa; excess > 0) {
            if (SillageAngleDeviationDiv > kTiny) excess /= SillageAngleDeviationDiv;
            across = Turn(across, Direction(at.BowAngle >= 0 ? -excess : excess));
        }
    }
    const float fromCore = along + std::min(length, SillageOffsetMult * Height);
    return AboveBase(Square(fromCore) / Square(length) + Square(Dot(at.Point, across)) / Square(width), SillageBase);
}

float CMotionWindBlocker::Deflect(float direction, float windLeft) const
{
    const float angle = std::min((1 - windLeft) * WindDirDevCoef, WindDirDevMax);
    return WrapRealToRange(direction + BoatHeading, -kPi, kPi) >= 0 ? direction - angle : direction + angle;
}
