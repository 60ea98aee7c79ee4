#pragma once

#include "core/gm/gm.h"

#include <array>

using CFbxVector = std::array<double, 3>;

// Maps points as columns: p' = Linear x p + Position.
struct SFbxMatrix {
    std::array<CFbxVector, 3> Linear{ { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } } }; // its lines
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
    u32 InheritType = 0; // 0: turned before the parent's scale, 1: after, 2: without the parent's own scale

    SFbxMatrix ToGeometric() const; // of the three plain parts alone
    // Goes a part of the way to another rotation, or turns further by a part of it.
    void BlendRotation(const CFbxVector& other, double weight, bool isAdded);
};

// Where a node stands in the scene, with what its children need to know of it.
struct SFbxPlace {
    SFbxMatrix Global;
    SFbxMatrix Turn; // of all nodes above and this one, without scales
    CFbxVector Scaling{ 1, 1, 1 };

    SFbxPlace PlaceChild(const SFbxTransform& child) const;
};
