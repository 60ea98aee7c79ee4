#pragma once

#include "core/gm/gm.h"

// Angles from ratios and directions, in radians.

float ClampedAsin(float x); // returns a quarter turn, with the sign of `x`, if `x` is near 1 or -1, or beyond

// Angles from 0 to a full turn. All are -1 if they were computed from a direction of length 0.
struct SYawPitchRoll {
    float Yaw = 0, Pitch = 0, Roll = 0;

    GmMat3 GetRotation() const; // roll about z, pitch about x, then yaw about y; a matrix of zeros if any of them is -1
};
SYawPitchRoll GetYawPitchRollFromDirSide(const GmVec3& dir, const GmVec3& side); // takes unit vectors
