#pragma once

#include "core/camera_keys.h"

// Keys of the cameras in cut scenes: where a camera stands, and to which players it is tied. These are counted as their
// ghosts; their locations are given as null where there is no such player.
struct SCameraTrackKey {
    static constexpr s32 kNobody = -1;

    struct SValue {
        GmVec3 Pos;                         // seen from the anchor
        float Pitch = 0, Yaw = 0, Roll = 0; // unused while it looks at a target
        float Fov = 60, NearZ = 0.2f;
        GmVec3 TargetPos; // seen from the target

        bool operator==(const SValue&) const = default;
    };
    bool operator==(const SCameraTrackKey&) const = default;

    GmIso4 GetAnchorFrame(const GmIso4* anchor) const; // in which the position lies

    float Time = 0;
    SValue Value;
    s32 Anchor = kNobody, Target = kNobody;
    bool IsAnchorVisible = true, UseAnchorOrientation = false;

protected:
    SCameraDesc GetDescOf(const GmIso4& view, const GmIso4* target) const;
};

// Of a path, which is smooth in all that it has.
struct SCameraPathKey : SCameraTrackKey {
    SCameraDesc GetDesc(const GmIso4* anchor, const GmIso4* target) const;
    void UpdateOrientation(); // after each change of the angles
    bool operator==(const SCameraPathKey&) const = default;

    float Weight = 1;
    GmQuat Orientation; // follows from the angles
};

enum class ECameraInterp : u32 { None, Hermite, Linear, FixedTangent };
template <>
inline constexpr SMwEnum EnumOf<ECameraInterp> = {
    "", { "|CameraInterp|None", "|CameraInterp|Hermite", "|CameraInterp|Linear", "|CameraInterp|FixedTangent" }
};

// Of a camera whose every key says how it goes on. An anchor can turn it, too.
struct SCameraCustomKey : SCameraTrackKey {
    SCameraDesc GetDesc(const GmIso4* anchor, const GmIso4* target) const;
    bool operator==(const SCameraCustomKey&) const = default;

    ECameraInterp Interp = ECameraInterp::Hermite;
    SValue LeftTangent, RightTangent; // in a second
};
