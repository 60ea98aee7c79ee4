#pragma once

#include "core/archive.h"
#include "core/buffer_key.h"
#include "core/gm/gm.h"
#include "core/id.h"

#include <optional>

inline constexpr float kSameAnimKey = 0.001f; // keys that are nearer in time are one

struct SPlugAnimJointIk;

// Editors keep the tension, continuity and bias of each key; what is played goes straight from one key to the next.
template <class V> struct SPlugAnimKeyTCB : SFastKey<V> {
    float Tension = 0, Continuity = 0, Bias = 0;
};
using SPlugAnimKeyRealTCB = SPlugAnimKeyTCB<float>;
using SPlugAnimKeyQuatTCB = SPlugAnimKeyTCB<GmQuat>;

// A value that changes while a clip plays. A clip with a period goes on from its last key to the first one.
template <class V, class Key> class CPlugAnimCurve {
public:
    CPlugAnimCurve() = default;
    explicit CPlugAnimCurve(const V& defaultValue) : DefaultValue(defaultValue) {}

    void Archive(CClassicArchive& archive);
    void AddKey(float time, const V& value); // or sets the value of the key that lies there
    // The search begins at the span: keep it while time goes on. On the way from the last key back to the first, the
    // offset is added to the first: the joint has moved on.
    V Eval(float time, float period, SKeySpan* span, const V& offset = {}) const;

    V DefaultValue{}; // without keys
    CFastBufferKey<Key> Track;
};
using CPlugAnimCurveRealTCB = CPlugAnimCurve<float, SPlugAnimKeyRealTCB>;
using CPlugAnimCurveBool = CPlugAnimCurve<s32, SFastKey<s32>>;
using CPlugAnimCurveQuatTCB = CPlugAnimCurve<GmQuat, SPlugAnimKeyQuatTCB>;

// The kind, then the curve; 0 where there is none.
template <class Curve> void DoAnimCurve(CClassicArchive& archive, std::optional<Curve>* curve);

// Curves for the pose of a joint.
struct SPlugAnimJointTrack {
    std::optional<CPlugAnimCurveRealTCB> PosX, PosY, PosZ;
    std::optional<CPlugAnimCurveQuatTCB> Rot;

    void CreateCurves(const GmTransQuat& pose);
    void AddKey(float time, const GmTransQuat& pose);
    // The pose, changed where the track has a curve.
    GmTransQuat Eval(float time, float period, const GmTransQuat& pose, const GmVec3& offset, SKeySpan* span) const;
    GmTransQuat EvalOffset(float time, float period) const; // curves without keys add nothing, whatever their default
    void Archive(CClassicArchive& archive);
};

// When a joint reaches for a target, and whether it turns with it.
struct SPlugAnimBoolTrack {
    std::optional<CPlugAnimCurveBool> IkOn, IkRotate;

    void CreateCurves();
    void AddKey(float time, const SPlugAnimJointIk& ik);
    SPlugAnimJointIk Eval(float time, float period, SPlugAnimJointIk ik, SKeySpan* span) const;
    void Archive(CClassicArchive& archive);
};

// What an edited clip does with one joint.
struct SPlugAnimJointChannel {
    CMwId Name; // of the joint
    SPlugAnimJointTrack Local, Target;
    SPlugAnimBoolTrack Ik;

    void CreateCurves(const GmTransQuat& local, const GmTransQuat& target);
    void Archive(CClassicArchive& archive);
};
