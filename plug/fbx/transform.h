#pragma once

#include "core/gm/gm.h"

#include <array>

using CFbxVector = std::array<double, 3>;

// Maps points as columns: p' = Linear x p + Position.
struct SFbxMatrix {
    std::array<CFbxVector, 3> Linear{ { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } } }; // the rows
    CFbxVector Position{};

    SFbxMatrix operator*(const SFbxMatrix& first) const;
    CFbxVector operator*(const CFbxVector& point) const;
    GmIso4 ToIso4(double unit = 1) const; // the position is multiplied by the unit
};

// How a node of a scene is moved within its parent. Angles are in degrees.
struct SFbxTransform {
    CFbxVector Translation{}, Rotation{}, Scaling{ 1, 1, 1 };
    CFbxVector RotationOffset{}, RotationPivot{}, PreRotation{}, PostRotation{};
    CFbxVector ScalingOffset{}, ScalingPivot{};
    u32 RotationOrder = 0;
    // Tells when the parent's scale acts on a point: before this node's rotation (0) or after it (1). With 2, the
    // parent's own scale is left out.
    u32 InheritType = 0;

    SFbxMatrix ToMatrixWithoutPivots() const; // uses only Translation, Rotation and Scaling
    // Turns Rotation towards `other`, by the part `weight` of the way. If `isAdditive`, turns Rotation further by the
    // part `weight` of `other`.
    void BlendRotation(const CFbxVector& other, double weight, bool isAdditive);
};

// Where a node stands in the scene, with what its children need to know of it.
struct SFbxPlace {
    SFbxMatrix Global;
    SFbxMatrix Turn; // rotation of this node and all above it, without scales
    CFbxVector OwnScaling{ 1, 1, 1 };

    SFbxPlace PlaceChild(const SFbxTransform& child) const;
};
