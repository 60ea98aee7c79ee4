#pragma once

#include "core/gm/gm.h"
#include "curve/keys.h"

// A cubic curve that leaves one point along a tangent and reaches another along its own; u goes from 0 to 1.
struct SHermiteCurve {
    GmVec3 From, To, FromTangent, ToTangent;

    GmVec3 GetPosition(float u) const;
    GmVec3 GetVelocity(float u) const;
    GmVec3 GetAcceleration(float u) const;
};

enum class EFuncTransInterp : u32 { Linear, Cubic };

// The kinds with poses and paths also use the rest.
struct SFuncWayKey {
    float Time = 0;
    GmVec3 Trans{};
    GmQuat Rot{};
    GmVec3 Tangent{};

    GmTransQuat GetPose() const { return { Rot, Trans }; }
};

// A way through points: splines, camera paths, moving objects.
class CFuncKeysTrans : public CFuncKeysOf<SFuncWayKey> {
    MW_CLASS(CFuncKeysTrans, CFuncKeys)

    struct SPoint {
        GmVec3 Position;
        GmVec3 Velocity, Acceleration; // by the factor between two keys; for cubic ways alone
    };
    SPoint Evaluate(float time, EFuncTransInterp interp, u32* hint = nullptr) const; // the origin without keys

    // The length of the way, in chords shorter than the tolerance, of which the keys' distances take at most a million.
    // Samples tell where each begins.
    struct SSample {
        float Distance, Time;
    };
    float GetLength(EFuncTransInterp interp, float tolerance, std::vector<SSample>* samples = nullptr) const;
    float GetLengthBetween(EFuncTransInterp interp, float from, float to, float tolerance,
                           std::vector<SSample>* samples = nullptr) const;

    bool IsClosed = false; // the last key repeats the first
};
