#include "hms/physics/vehicle_state_track.h"

#include "core/gm/gm_real.h"

#include <algorithm>

namespace {

constexpr s32 kMaxAhead = 30000; // in ms: states that are farther ahead of the scene's clock are refused
constexpr s32 kHistory = 2000;
constexpr size_t kFewestKept = 3;
constexpr s32 kLongestGap = 2500; // in ms; states that are further apart do not belong to one motion
constexpr s32 kLongestGuess = 500;
constexpr s32 kShortestBlend = 50, kLongestBlend = 100;
// In ms. Some servers pass on one state a second, and each of them up to a second late. After states that are so rare,
// a vehicle moves on until the next one comes, and takes this long to get from the guessed way to the new one.
constexpr s32 kRareBlend = 800;

s32 Between(u32 from, u32 to) { return s32(to - from); }
float Seconds(s32 milliseconds) { return float(milliseconds) * 0.001f; }

float ClampBetween(float x, float a, float b) { return ClampReal(x, std::min(a, b), std::max(a, b)); }

// Returns true if a coordinate first rises steeply and then falls steeply, or the other way round, so that only a curve
// can follow it. Each of the two steps has the change of the coordinate in x, and the seconds that it took in y.
bool IsReversal(GmVec2 before, GmVec2 after)
{
    constexpr float k135Degrees = 2.3561945f;
    return AcosClamped(Dot(before, after) / std::sqrt(Dot(before, before) * Dot(after, after))) >= k135Degrees;
}

} // namespace

bool SVehicleStateTrack::AddState(CClassicBufferMemory& buffer, u32 time, EVehicleStateKind kind, u32 now)
{
    SVehicleState state;
    if (!UnpackVehicleState(buffer, &state, kind)) return false;
    HasReceived = true;
    Prune(now, time);
    if (Between(now, time) > kMaxAhead ||
        (!m_StatesFromNewest.empty() && Between(m_StatesFromNewest[0].Time, time) <= 0))
        return false;

    m_StatesFromNewest.PushFront({ { state.Position, GmMat3().SetFromQuat(state.Orientation), {}, time } });
    STimed& newest = m_StatesFromNewest[0];
    // The velocity in the packet is only used after rare states. Otherwise the track computes one that fits its
    // positions. Compact states have none.
    if (AreStatesRare()) {
        const GmVec3 way = newest.Position - m_StatesFromNewest[1].Position;
        newest.Velocity = kind == EVehicleStateKind::Full ? state.Velocity : way / Seconds(GetNewestGap());
        newest.HasVelocity = true;
    }
    newest.IsJump = IsNewestAJump();
    if (newest.IsJump || GetNewestGap() >= kLongestGap) {
        if (m_Mode == EMode::Blending) m_Mode = EMode::Following;
        return true;
    }
    if (!AreStatesRare()) ComputeVelocity();
    if (m_Mode == EMode::Extrapolating || m_Mode == EMode::Blending) StartBlending();
    return true;
}

void SVehicleStateTrack::Prune(u32 now, u32 time)
{
    const auto isFarAhead = [this](u32 from) { return Between(from, m_StatesFromNewest[0].Time) > kLongestGuess; };
    if (!m_StatesFromNewest.empty() && isFarAhead(now) && isFarAhead(time))
        m_StatesFromNewest.clear(); // the clock was set back
    while (m_StatesFromNewest.size() > kFewestKept && Between(m_StatesFromNewest.back().Time, now) > kHistory)
        m_StatesFromNewest.pop_back();
}

// Speeds are squared in this function: 4 means 2 metres per millisecond.
bool SVehicleStateTrack::IsNewestAJump() const
{
    constexpr float kImpossible = 5.5f, kSlow = 0.00005f, kFastAfterSlow = 0.0001f;
    const auto velocityInto = [&](size_t i) {
        return (m_StatesFromNewest[i].Position - m_StatesFromNewest[i + 1].Position) /
               float(m_StatesFromNewest[i].Time - m_StatesFromNewest[i + 1].Time);
    };
    if (m_StatesFromNewest.size() == 1) return true;
    const GmVec3 latest = velocityInto(0);
    const float speed = SquaredLength(latest);
    if (speed > kImpossible) return true;
    if (AreStatesRare()) {
        const STimed &newest = m_StatesFromNewest[0], &previous = m_StatesFromNewest[1];
        return IsTeleport(newest.Position - previous.Position, previous.Velocity, newest.Velocity,
                          Seconds(GetNewestGap()));
    }
    if (m_StatesFromNewest.size() == 2 || m_StatesFromNewest[1].IsJump || m_StatesFromNewest[2].IsJump) return false;

    const GmVec3 before = velocityInto(1);
    const float speedBefore = SquaredLength(before), common = Dot(latest, before);
    if (speedBefore <= kSlow) return speed > kFastAfterSlow;
    const float onwards = common * common / speedBefore;
    return common < 0 || onwards > 2 * speedBefore || onwards < 0.2f * speed;
}

// Computes the velocity at the newest state: from the line through the two newest states, or from the parabola through
// three where a coordinate turns back.
void SVehicleStateTrack::ComputeVelocity()
{
    STimed& newest = m_StatesFromNewest[0];
    const STimed& previous = m_StatesFromNewest[1];
    const float t2 = Seconds(Between(previous.Time, newest.Time));
    const GmVec3 step = newest.Position - previous.Position;
    newest.Velocity = step / t2;
    newest.HasVelocity = true;
    if (m_StatesFromNewest.size() == 2 || !previous.HasVelocity) return;

    const float t1 = Seconds(Between(m_StatesFromNewest[2].Time, previous.Time));
    const GmVec3 stepBefore = previous.Position - m_StatesFromNewest[2].Position;
    for (u32 axis = 0; axis < 3; ++axis) {
        m_BlendTarget.IsCurved[axis] = newest.IsCurved[axis] = IsReversal({ stepBefore[axis], t1 }, { step[axis], t2 });
        if (!newest.IsCurved[axis]) continue;
        newest.Acceleration[axis] = 2 * (step[axis] / t2 - stepBefore[axis] / t1) / (t1 + t2);
        newest.Velocity[axis] += newest.Acceleration[axis] * t2 / 2;
    }
}

void SVehicleStateTrack::StartBlending()
{
    const STimed& newest = m_StatesFromNewest[0];
    const s32 guessed = std::clamp(Between(m_ExtrapolationStart, m_Shown.Time), kShortestBlend, kLongestBlend);
    const u32 end = m_Shown.Time + u32(AreStatesRare() ? kRareBlend : guessed);
    const s32 ahead = Between(newest.Time, end);
    m_Mode = ahead < 0 ? EMode::Following : EMode::Blending;
    if (ahead < 0) return;
    m_BlendSource = m_Shown;
    m_BlendTarget = { Extrapolate(end) };
    m_BlendTarget.IsCurved = newest.IsCurved;
}

s32 SVehicleStateTrack::GetNewestGap() const
{
    return m_StatesFromNewest.size() < 2 ? 0 : Between(m_StatesFromNewest[1].Time, m_StatesFromNewest[0].Time);
}

bool SVehicleStateTrack::AreStatesRare() const { return GetNewestGap() > kLongestGuess; }

SVehicleStateTrack::SShown SVehicleStateTrack::Extrapolate(u32 time) const
{
    const STimed& newest = m_StatesFromNewest[0];
    const s32 ahead = std::min(Between(newest.Time, time), AreStatesRare() ? kLongestGap : kLongestGuess);
    const float d = Seconds(ahead);
    SShown shown{ newest.Position + newest.Velocity * d + newest.Acceleration * (d * d / 2), newest.Orientation,
                  newest.Velocity + newest.Acceleration * d, time };
    if (newest.HasVelocity && !newest.IsJump) {
        const float turn = std::min(float(ahead) / float(GetNewestGap()) + 1, 2.0f);
        shown.Orientation.SetInterpolated(m_StatesFromNewest[1].Orientation, newest.Orientation, turn);
    }
    return shown;
}

SVehicleStateTrack::SShown SVehicleStateTrack::Interpolate(const SShown& from, const STimed& to, u32 time)
{
    const float duration = Seconds(Between(from.Time, to.Time));
    const float t = ClampReal(Seconds(Between(from.Time, time)) / duration, 0, 1), rest = 1 - t;
    SShown shown;
    shown.Orientation.SetInterpolated(from.Orientation, to.Orientation, t);
    for (u32 axis = 0; axis < 3; ++axis) {
        const float a = from.Position[axis], b = to.Position[axis], va = from.Velocity[axis], vb = to.Velocity[axis];
        shown.Position[axis] = std::lerp(a, b, t);
        shown.Velocity[axis] = (b - a) / duration;
        if (!to.IsCurved[axis]) continue;
        // The position follows a cubic curve that has the given velocities at both ends. Position and velocity are
        // clamped between their values at the ends, because the curve can go beyond them.
        const float position = a + (b - a) * t * t * (3 - 2 * t) + (va * rest - vb * t) * t * rest * duration;
        const float velocity = shown.Velocity[axis] * 6 * t * rest + va * rest * (1 - 3 * t) + vb * t * (3 * t - 2);
        shown.Position[axis] = ClampBetween(position, a, b);
        shown.Velocity[axis] = ClampBetween(velocity, va, vb);
    }
    return shown;
}

std::optional<SVehicleStateTrack::SShown> SVehicleStateTrack::GetState(u32 time)
{
    if (m_StatesFromNewest.empty()) return {};
    const s32 ahead = Between(m_StatesFromNewest[0].Time, time);
    if (m_StatesFromNewest.size() == 1) {
        m_Mode = EMode::Following;
        m_Shown = m_StatesFromNewest[0];
    } else if (m_Mode == EMode::Blending && Between(time, m_BlendTarget.Time) > 0) {
        m_Shown = Interpolate(m_BlendSource, m_BlendTarget, time);
    } else if (ahead < 0) {
        m_Mode = EMode::Following;
        const auto older = std::find_if(m_StatesFromNewest.begin() + 1, m_StatesFromNewest.end() - 1,
                                        [&](const STimed& state) { return Between(state.Time, time) >= 0; });
        m_Shown = older->HasVelocity ? Interpolate(*older, older[-1], time) : *older;
    } else {
        m_Mode = ahead > kLongestGuess && !AreStatesRare() ? EMode::Capped : EMode::Extrapolating;
        m_ExtrapolationStart = m_StatesFromNewest[0].Time;
        m_Shown = Extrapolate(time);
    }
    m_Shown.Time = time;
    return m_Shown;
}
