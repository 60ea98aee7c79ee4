/*
 * Stores values that change over time as keys sorted by time, and computes the values between
 * them. AddKey and the stepped curves look keys up with FindKey, which treats times within a small
 * tolerance as equal. The tracks of a joint bundle optional curves: one that is absent takes no
 * keys and leaves the caller's value alone in Eval, while one without keys gives its default. The
 * Archive functions both read and write, so the order of their calls is the stored layout.
 */
#include "plug/anim/anim_curve.h"

#include "core/gm/gm_real.h"
#include "core/known_version.h"
#include "plug/anim/anim_pose.h"

// These numbers are stored with the curves, and 0 there stands for no curve. A new kind needs a
// number of its own, and the upper limit in DoAnimCurve has to cover it.
template <class Curve> constexpr u32 kCurveKind = 0;
template <> constexpr u32 kCurveKind<CPlugAnimCurveRealTCB> = 1;
template <> constexpr u32 kCurveKind<CPlugAnimCurveBool> = 2;
template <> constexpr u32 kCurveKind<CPlugAnimCurveQuatTCB> = 3;

static void DoValue(CClassicArchive& archive, float* value) { archive.DoReal(value); }
static void DoValue(CClassicArchive& archive, GmQuat* value) { value->Archive(archive); }
static void DoValue(CClassicArchive& archive, s32* value)
{
    bool isSet = *value;
    archive.DoBool(&isSet);
    *value = isSet;
}

template <class V, class Key> void CPlugAnimCurve<V, Key>::Archive(CClassicArchive& archive)
{
    DoValue(archive, &DefaultValue);
    archive.DoCount(&Track.Keys, sizeof(Key));
    // Holds a place in the stored layout; without it, everything that follows would be read two
    // bytes too early.
    u16 unused = 0;
    archive.DoNat16(&unused);
    for (Key& key : Track.Keys) {
        archive.DoReal(&key.Time);
        DoValue(archive, &key.Value);
        if constexpr (requires { key.Tension; })
            for (float* value : { &key.Tension, &key.Continuity, &key.Bias }) archive.DoReal(value);
    }
}

// Returns the key at `time`, or else the first one after it.
template <class Keys> static auto FindKey(Keys& keys, float time, bool* isThere)
{
    // A key at 1 is not before 1.0005, as 0.0005 is below the tolerance, but it is before 1.002.
    // The search below needs the keys sorted by time.
    const auto isBefore = [&](const auto& key) { return time - key.Time >= kAnimKeyTimeTolerance; };
    const bool isAfterAll = keys.empty() || isBefore(keys.back()); // usually true in AddKey, as most keys come in order
    const auto found = isAfterAll ? keys.end() : std::ranges::partition_point(keys, isBefore);
    *isThere = found != keys.end() && found->Time - time < kAnimKeyTimeTolerance;
    return found;
}

template <class V, class Key> void CPlugAnimCurve<V, Key>::AddKey(float time, const V& value)
{
    bool isThere = false;
    auto key = FindKey(Track.Keys, time, &isThere);
    // Inserting at the place found keeps the keys sorted. A key that is already there keeps its
    // own time and only gets the new value.
    if (!isThere) (key = Track.Keys.emplace(key))->Time = time;
    key->Value = value;
}

static float Blend(float a, float b, float t) { return a + (b - a) * t; }
static GmQuat Blend(const GmQuat& a, const GmQuat& b, float t)
{
    // `b` and `-b` are the same rotation; the one that is nearer to `a` is used
    const bool isNear = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z > 0;
    return GmQuat().SetLerp(a, isNear ? b : GmQuat{ -b.w, -b.x, -b.y, -b.z }, t).Normalize();
}

template <class V, class Key>
V CPlugAnimCurve<V, Key>::Eval(float time, float period, SKeySpan* span, [[maybe_unused]] const V& offset) const
{
    constexpr bool isStepped = std::is_same_v<V, s32>;
    const SFastKeyTimes times = Track.GetKeyTimes();
    if constexpr (isStepped) {
        // A key slightly ahead counts already: with a key at 1, the value has switched at 0.9995.
        bool isThere = false;
        if (const auto key = FindKey(Track.Keys, time, &isThere); isThere) return key->Value;
    }
    if (!(period > 0 ? FindKeyFactorLooped(times, period, time, span) : FindKeyFactor(times, time, span)))
        return DefaultValue;
    const V from = Track.Keys[span->Prev].Value;
    if (isStepped || span->Prev == span->Next) return from;
    if constexpr (!isStepped) {
        V to = Track.Keys[span->Next].Value;
        // `Next` is below `Prev` only on the way from the last key to the first. With the keys 0
        // at time 0 and 10 at time 1, a period of 1.5 and an offset of 100, time 1.25 is half-way
        // from 10 to 100 and gives 55.
        if constexpr (std::is_same_v<V, float>)
            if (span->Next < span->Prev) to += offset;
        return Blend(from, to, ClampReal(span->Factor, 0, 1));
    }
}

// The member templates are defined in this file, so a new type of curve has to be added here
// before other files can use it.
template class CPlugAnimCurve<float, SPlugAnimKeyRealTCB>;
template class CPlugAnimCurve<s32, SFastKey<s32>>;
template class CPlugAnimCurve<GmQuat, SPlugAnimKeyQuatTCB>;

template <class Curve> void DoAnimCurve(CClassicArchive& archive, std::optional<Curve>* curve)
{
    u32 kind = *curve ? kCurveKind<Curve> : 0;
    archive.DoNat32(&kind);
    RequireKnownVersion(archive, kind, 0, kCurveKind<CPlugAnimCurveQuatTCB>, "A curve has an unknown kind");
    if (kind != 0 && kind != kCurveKind<Curve>) archive.ThrowCorrupted("A curve has the wrong kind");
    if (!archive.IsWriting) *curve = kind ? std::optional(Curve()) : std::nullopt;
    if (*curve) (*curve)->Archive(archive);
}

template void DoAnimCurve(CClassicArchive&, std::optional<CPlugAnimCurveRealTCB>*);

void SPlugAnimJointTrack::CreateCurves(const GmTransQuat& defaultPose)
{
    PosX.emplace(defaultPose.Trans.x);
    PosY.emplace(defaultPose.Trans.y);
    PosZ.emplace(defaultPose.Trans.z);
    Rot.emplace(defaultPose.Rot);
}

void SPlugAnimJointTrack::AddKey(float time, const GmTransQuat& pose)
{
    if (PosX) PosX->AddKey(time, pose.Trans.x);
    if (PosY) PosY->AddKey(time, pose.Trans.y);
    if (PosZ) PosZ->AddKey(time, pose.Trans.z);
    if (Rot) Rot->AddKey(time, pose.Rot);
}

GmTransQuat SPlugAnimJointTrack::Eval(float time, float period, const GmTransQuat& pose, const GmVec3& offset,
                                      SKeySpan* span) const
{
    GmTransQuat result = pose;
    if (PosX) result.Trans.x = PosX->Eval(time, period, span, offset.x);
    if (PosY) result.Trans.y = PosY->Eval(time, period, span, offset.y);
    if (PosZ) result.Trans.z = PosZ->Eval(time, period, span, offset.z);
    if (Rot) result.Rot = Rot->Eval(time, period, span);
    // The rotation can come straight from `pose`, a default or a single key, none of which is
    // normalized on the way here.
    result.Rot.Normalize();
    return result;
}

GmTransQuat SPlugAnimJointTrack::EvalOffset(float time, float period) const
{
    SKeySpan span;
    const auto eval = [&](const auto& curve) {
        using V = decltype(curve->DefaultValue);
        // SPlugAnimEditionClip::CreateCurves gives effector curves the joint's reference position
        // as their default. Adding that for a curve without keys would lift a joint that stands at
        // height 1 by another 1.
        return curve && !curve->Track.Keys.empty() ? curve->Eval(time, period, &span) : V();
    };
    return { eval(Rot).Normalize(), { eval(PosX), eval(PosY), eval(PosZ) } };
}

void SPlugAnimJointTrack::Archive(CClassicArchive& archive)
{
    DoAnimCurve(archive, &PosX);
    DoAnimCurve(archive, &PosY);
    DoAnimCurve(archive, &PosZ);
    DoAnimCurve(archive, &Rot);
}

void SPlugAnimBoolTrack::CreateCurves()
{
    IkOn.emplace();
    IkRotate.emplace();
}

void SPlugAnimBoolTrack::AddKey(float time, const SPlugAnimJointIk& ik)
{
    if (IkOn) IkOn->AddKey(time, ik.IkOn != 0);
    if (IkRotate) IkRotate->AddKey(time, ik.IkRotate != 0);
}

SPlugAnimJointIk SPlugAnimBoolTrack::Eval(float time, float period, SPlugAnimJointIk ik, SKeySpan* span) const
{
    // A curve that exists but has no keys gives its default, 0 after CreateCurves, and so switches
    // IK off. Only a missing curve keeps the value in `ik`.
    if (IkOn) ik.IkOn = u32(IkOn->Eval(time, period, span));
    if (IkRotate) ik.IkRotate = u32(IkRotate->Eval(time, period, span));
    return ik;
}

void SPlugAnimBoolTrack::Archive(CClassicArchive& archive)
{
    DoAnimCurve(archive, &IkOn);
    DoAnimCurve(archive, &IkRotate);
}

void SPlugAnimJointChannel::CreateCurves(const GmTransQuat& defaultLocal, const GmTransQuat& defaultTarget)
{
    Local.CreateCurves(defaultLocal);
    Target.CreateCurves(defaultTarget);
    Ik.CreateCurves();
}

void SPlugAnimJointChannel::Archive(CClassicArchive& archive)
{
    Name.Archive(archive);
    Local.Archive(archive);
    Target.Archive(archive);
    Ik.Archive(archive);
}
