#pragma once

#include "core/archive.h"
#include "core/buffer_key.h"
#include "core/gm/gm.h"
#include "core/id.h"

#include <optional>

inline constexpr float kAnimKeyTimeTolerance = 0.001f; // in seconds; keys that are nearer to each other count as one

struct SPlugAnimJointIk;

// Tension, continuity and bias are only read and saved. Curves go straight from one key to the next.
template <class V> struct SPlugAnimKeyTCB : SFastKey<V> {
    float Tension = 0, Continuity = 0, Bias = 0;
};
using SPlugAnimKeyRealTCB = SPlugAnimKeyTCB<float>;
using SPlugAnimKeyQuatTCB = SPlugAnimKeyTCB<GmQuat>;

// A value that changes while a clip plays. If Eval gets a `period` above 0, the curve goes on from its last key to the
// first one.
template <class V, class Key> class CPlugAnimCurve {
public:
    CPlugAnimCurve() = default;
    explicit CPlugAnimCurve(const V& defaultValue) : DefaultValue(defaultValue) {}

    void Archive(CClassicArchive& archive);
    void AddKey(float time, const V& value); // changes the value if there is a key at that time already
    // `span` receives the keys around `time`. The next search begins there, so pass the same one again while time goes
    // on. `offset` is how far a joint moves on in one period. On the way from the last key back to the first one,
    // curves of floats add it to the value of the first key. Other curves ignore it.
    V Eval(float time, float period, SKeySpan* span, const V& offset = {}) const;

    V DefaultValue{}; // the value of a curve without keys
    CFastBufferKey<Key> Track;
};
using CPlugAnimCurveRealTCB = CPlugAnimCurve<float, SPlugAnimKeyRealTCB>;
using CPlugAnimCurveBool = CPlugAnimCurve<s32, SFastKey<s32>>;
using CPlugAnimCurveQuatTCB = CPlugAnimCurve<GmQuat, SPlugAnimKeyQuatTCB>;

// Stores the kind of the curve and then the curve, or only a 0 if there is none.
template <class Curve> void DoAnimCurve(CClassicArchive& archive, std::optional<Curve>* curve);

// Curves for the pose of a joint.
struct SPlugAnimJointTrack {
    std::optional<CPlugAnimCurveRealTCB> PosX, PosY, PosZ;
    std::optional<CPlugAnimCurveQuatTCB> Rot;

    void CreateCurves(const GmTransQuat& defaultPose);
    void AddKey(float time, const GmTransQuat& pose);
    // Returns `pose`, in which the curves of the track replace their values. Values without a curve stay as they are.
    GmTransQuat Eval(float time, float period, const GmTransQuat& pose, const GmVec3& offset, SKeySpan* span) const;
    // For the track of an effector: returns how far it moves and turns its joint. Curves without keys add nothing,
    // whatever their default.
    GmTransQuat EvalOffset(float time, float period) const;
    void Archive(CClassicArchive& archive);
};

// Curves that tell when a joint reaches for its target, and when it also takes the target's rotation.
struct SPlugAnimBoolTrack {
    std::optional<CPlugAnimCurveBool> IkOn, IkRotate;

    void CreateCurves();
    void AddKey(float time, const SPlugAnimJointIk& ik);
    SPlugAnimJointIk Eval(float time, float period, SPlugAnimJointIk ik, SKeySpan* span) const;
    void Archive(CClassicArchive& archive);
};

// What an edited clip does with one joint.
struct SPlugAnimJointChannel {
    CMwId Name; // the joint's name
    SPlugAnimJointTrack Local, Target;
    SPlugAnimBoolTrack Ik;

    void CreateCurves(const GmTransQuat& defaultLocal, const GmTransQuat& defaultTarget);
    void Archive(CClassicArchive& archive);
};
