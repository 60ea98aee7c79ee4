#pragma once

#include "core/gm/gm.h"
#include "curve/keys.h"

// A cubic curve that leaves the point From along FromTangent, and reaches To along ToTangent; u goes from 0 to 1.
struct SHermiteCurve {
    GmVec3 From, To, FromTangent, ToTangent;

    GmVec3 GetPosition(float u) const;
    GmVec3 GetVelocity(float u) const;
    GmVec3 GetAcceleration(float u) const;
};

enum class EFuncTransInterp : u32 { Linear, Cubic };

// CFuncKeysTrans only uses Time and Trans, CFuncKeysTransQuat also uses Rot, and CFuncKeysPath uses all fields.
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
        GmVec3 Velocity, Acceleration; // per step from one key to the next, not per second; 0 with Linear
    };
    // Returns the origin if there are no keys.
    SPoint Evaluate(float time, EFuncTransInterp interp, u32* hint = nullptr) const;

    struct SSample {
        float Distance, Time;
    };
    // Returns the length of the way, measured in chords shorter than `maxChordLength`. If the distances between the
    // keys would need more than a million chords, longer ones are used. `samples` gets the beginning of each chord.
    float GetLength(EFuncTransInterp interp, float maxChordLength, std::vector<SSample>* samples = nullptr) const;
    float GetLengthBetween(EFuncTransInterp interp, float from, float to, float maxChordLength,
                           std::vector<SSample>* samples = nullptr) const;

    bool IsClosed = false; // the way is a ring: its last key has the same place as the first
};
