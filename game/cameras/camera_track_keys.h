#pragma once

#include "core/camera_keys.h"

// A key of a camera in a cut scene: where the camera stands, and to which players it is tied. `Anchor` and `Target` are
// the numbers of these players: 0 is the local player, then follow the ghosts. The functions take the locations of the
// two, or null if there is no such player.
struct SCameraTrackKey {
    static constexpr s32 kNobody = -1;

    struct SValue {
        // The camera's position in the world, or relative to the anchor if there is one. With `UseAnchorOrientation`,
        // it is measured along the axes of the anchor, otherwise along those of the map.
        GmVec3 Pos;
        float Pitch = 0, Yaw = 0, Roll = 0; // with a target, `Pitch` and `Yaw` are unused; in path keys `Roll`, too
        float Fov = 60, NearZ = 0.2f;
        GmVec3 TargetPos; // the point to look at, from the target along its own axes

        bool operator==(const SValue&) const = default;
    };
    bool operator==(const SCameraTrackKey&) const = default;

    GmIso4 GetAnchorFrame(const GmIso4* anchor) const; // the space in which `Value.Pos` lies

    float Time = 0;
    SValue Value;
    s32 Anchor = kNobody, Target = kNobody;
    bool IsAnchorVisible = true, UseAnchorOrientation = false;

protected:
    SCameraDesc GetDescOf(const GmIso4& view, const GmIso4* target) const;
};

// A key of a smooth camera path.
struct SCameraPathKey : SCameraTrackKey {
    SCameraDesc GetDesc(const GmIso4* anchor, const GmIso4* target) const;
    void UpdateOrientation(); // to be called after the angles have changed
    bool operator==(const SCameraPathKey&) const = default;

    float Weight = 1;
    GmQuat Orientation; // the rotation by the angles
};

enum class ECameraInterp : u32 { None, Hermite, Linear, FixedTangent };
template <>
inline constexpr SMwEnum EnumOf<ECameraInterp> = {
    "", { "|CameraInterp|None", "|CameraInterp|Hermite", "|CameraInterp|Linear", "|CameraInterp|FixedTangent" }
};

// A key of a custom camera. `Interp` says how the camera goes on from there. With `UseAnchorOrientation`, the anchor
// also turns the camera.
struct SCameraCustomKey : SCameraTrackKey {
    SCameraDesc GetDesc(const GmIso4* anchor, const GmIso4* target) const;
    bool operator==(const SCameraCustomKey&) const = default;

    ECameraInterp Interp = ECameraInterp::Hermite;
    // for ECameraInterp::FixedTangent: how much the values change in a second, before and after the key
    SValue LeftTangent, RightTangent;
};
