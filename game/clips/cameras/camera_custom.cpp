/*
 * Interpolates a camera track whose keys each choose how the view runs on to the next key: held,
 * linear, along smooth tangents computed from neighbouring keys, or along tangents stored in the
 * keys. GetKeyAt finds the span for a time and then blends every number of the view with one
 * formula. Tangents are changes per second, a unit that GetSlope and the cubic in GetKeyAt must
 * share. CropToRange takes its tangents from the same GetSmoothTangents as GetKeyAt, so fixing
 * them does not bend the path.
 */
#include "game/clips/cameras/camera_custom.h"

#include "core/chunk_rows.h"

#include <bit>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraCustom) = {
    .ClassId = 0x030A2000,
    .Factory = MwNew<CGameCtnMediaBlockCameraCustom>,
    .Members = {
        VALUE(s32, KeyCache, .Access = kRead, GET(GetLastFoundKeyIndex)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kReadOnly, RUNS(it.ArchiveKeys(archive, 1u))},
        {0x002, kReadOnly, RUNS(it.ArchiveKeys(archive, 2u))},
        {0x003, kReadOnly, RUNS(it.ArchiveKeys(archive, 3u); DoFields(archive, u32()))},
        {0x004, kReadOnly, RUNS(it.ArchiveKeys(archive, 4u))},
        {0x005, kReadOnly, RUNS(it.ArchiveKeys(archive, 5u))},
        {0x006, kSaved, VERSIONED(1, it.ArchiveKeys(archive, 6 + version))},
    },
};
// clang-format on

using SValue = SCameraTrackKey::SValue;

void SMediaCustomKey::Archive(CClassicArchive& archive, u32 format)
{
    const auto doView = [&](SValue& value) {
        DoFields(archive, value.Pos, value.Pitch, value.Yaw, value.Roll, value.Fov);
    };
    DoFields(archive, Time, Interp);
    // Up to format 5 the view comes before the anchor and target, and the tangents hold positions
    // at most. From format 6 on, the view and both tangents follow at the end as three records of
    // the same layout.
    if (format <= 5) {
        DoFields(archive, u32(), u32());
        doView(Value);
    }
    DoFields(archive, UseAnchorOrientation);
    DoGhostIndex(archive, Anchor, format == 4);
    DoFields(archive, IsAnchorVisible);
    DoGhostIndex(archive, Target, format == 4);
    if (format <= 5) DoFields(archive, Value.TargetPos);
    if (format == 1) DoFields(archive, 0.f, 0.f);
    if (format >= 2 && format <= 5) DoFields(archive, LeftTangent.Pos, RightTangent.Pos);
    if (format == 3) DoFields(archive, OldReals<5>());
    if (format <= 5) return;
    for (SValue* const value : { &Value, &LeftTangent, &RightTangent }) {
        doView(*value);
        DoFields(archive, value->TargetPos);
        if (format >= 7) DoFields(archive, value->NearZ);
    }
}

void SMediaCustomKey::Transform(const SMediaPlacement& place)
{
    const GmIso4 location = place.GetLocation();
    Value.Pos.MultIso4(location);
    for (SValue* const tangent : { &LeftTangent, &RightTangent }) {
        // Tangents are rates, so they are turned but not shifted: moving the whole path by 100
        // leaves the speed at a key as it was. For the same reason their angles stay, since a
        // constant added to the angles of all keys cancels out in a slope.
        tangent->Pos.MultMat3(location);
        tangent->TargetPos.MultMat3(location);
    }
    Value.Pitch += place.Angles.x;
    Value.Yaw += place.Angles.y;
    Value.Roll += place.Angles.z;
}

using FNumbers = std::array<float, sizeof(SValue) / sizeof(float)>;
// Returns an SValue whose Yaw is what `compute` returns for the Yaws of all `values`. The other numbers of the SValue
// are computed in the same way.
template <class F> static SValue ForEachNumber(F compute, const std::same_as<SValue> auto&... values)
{
    FNumbers result;
    // The cast treats an SValue as a plain row of floats. A member of another type would be
    // blended as if its bits were a float, so SValue must hold nothing but floats.
    for (size_t i = 0; i < result.size(); ++i) result[i] = compute(std::bit_cast<FNumbers>(values)[i]...);
    return std::bit_cast<SValue>(result);
}

static SValue GetSlope(const SMediaCustomKey& from, const SMediaCustomKey& to)
{
    const float seconds = to.Time - from.Time;
    // Two keys at the same time have no slope; 0 avoids the division.
    const float perSecond = seconds > 0 ? 1 / seconds : 0;
    const auto slope = [&](float a, float b) {
        const float value = (b - a) * perSecond;
        return IsRealValid(value) ? value : 0;
    };
    return ForEachNumber(slope, from.Value, to.Value);
}

CGameCtnMediaBlockCameraCustom::STangents CGameCtnMediaBlockCameraCustom::GetSmoothTangents(u32 index) const
{
    const CFastBuffer<SMediaCustomKey>& keys = Keys.Keys;
    // The neighbours are clamped to the track, and key `index` must have a successor. With 4 keys,
    // index 0 gives before = 0 and after = 2, while index 2 gives before = 1 and after = 3.
    const u32 before = std::max(index, 1u) - 1, after = std::min(index + 2, GetKeyCount() - 1);
    return { GetSlope(keys[before], keys[index + 1]), GetSlope(keys[index], keys[after]) };
}

SMediaCustomKey CGameCtnMediaBlockCameraCustom::GetKeyAt(float time) const
{
    SMediaCustomKey key;
    if (Keys.GetInterpolation(time, &m_Span)) {
        const SMediaCustomKey &a = Keys.Keys[m_Span.Prev], &b = Keys.Keys[m_Span.Next];
        const float u = m_Span.Factor, seconds = b.Time - a.Time;
        const bool isSmooth = a.Interp == ECameraInterp::Hermite;
        const bool isBetween = u > 0 && u < 1;
        // Members that are not blended, such as the anchor and the target, stay those of the
        // earlier key until the later one is reached. If no branch below applies, the whole view
        // is held in this way.
        key = u >= 1 ? b : a;
        if (isBetween && a.Interp == ECameraInterp::Linear)
            key.Value = ForEachNumber([u](float p, float q) { return p * (1 - u) + q * u; }, a.Value, b.Value);
        if (isBetween && (isSmooth || a.Interp == ECameraInterp::FixedTangent)) {
            const STangents tangents =
                isSmooth ? GetSmoothTangents(m_Span.Prev) : STangents{ a.RightTangent, b.LeftTangent };
            const auto place = [=](float p, float q, float v, float w) {
                const float out = v * seconds, in = w * seconds;
                // A cubic from p to q whose end speeds are v and w, scaled to the length of the
                // span. For p = 0, q = 10, v = w = 5 and 2 seconds, out and in are 10, both higher
                // terms vanish and the result is 10 * u.
                return p + out * u + (3 * (q - p) - 2 * out - in) * u * u + (2 * (p - q) + out + in) * u * u * u;
            };
            const auto speed = [=](float p, float q, float v, float w) {
                const float out = v * seconds, in = w * seconds;
                // The derivative of `place` by u, divided by the seconds to give a speed again: 10
                // / 2 = 5 in the same example.
                return (out + (3 * (q - p) - 2 * out - in) * 2 * u + (2 * (p - q) + out + in) * 3 * u * u) / seconds;
            };
            key.Value = ForEachNumber(place, a.Value, b.Value, tangents.Leaving, tangents.Arriving);
            // With the curve's own speed as both tangents, a key put in at this time splits the
            // cubic without changing either half.
            key.LeftTangent = key.RightTangent =
                ForEachNumber(speed, a.Value, b.Value, tangents.Leaving, tangents.Arriving);
        }
    }
    key.Time = time;
    return key;
}

// Where the interpolation is smooth, the way between two keys also depends on the keys before and after them. So its
// tangents are fixed before any keys are removed: the rest of the way stays the same.
bool CGameCtnMediaBlockCameraCustom::CropToRange(float min, float max)
{
    if (GetKeyCount() == 0 || (GetStart() >= min && GetEnd() <= max)) return true;
    CFastBuffer<SMediaCustomKey> fixed = Keys.Keys;
    for (u32 i = 0; i + 1 < fixed.size(); ++i) {
        if (fixed[i].Interp != ECameraInterp::Hermite) continue;
        const STangents tangents = GetSmoothTangents(i);
        fixed[i].RightTangent = tangents.Leaving;
        fixed[i + 1].LeftTangent = tangents.Arriving;
        fixed[i].Interp = ECameraInterp::FixedTangent;
    }
    Keys.Keys = std::move(fixed);
    return CGameCtnMediaBlockTiedCamera::CropToRange(min, max);
}

void CGameCtnMediaBlockCameraCustom::ExtendTo(float time)
{
    // None holds the view from this key on, should another key follow later.
    if (Keys.AppendKeyAt(time)) Keys.Keys.back().Interp = ECameraInterp::None;
}
