#pragma once

#include "core/class_info.h"

#include <array>
#include <cmath>
#include <limits>

// Positions, directions, turns (rotations) and places (a turn, then a move) in 32-bit floats. In memory, their parts
// have the order in which Archive stores them, except those of GmQuat.
//
// A new turn or place is the identity. Functions that change a value return it, unless they can fail. So calls can be
// chained: GmIso4().SetMult(a, b), GmVec3(point).MultIso4(place). Angles are in radians.

class CClassicArchive;
struct GmColor;
struct GmIso3;
struct GmIso4;
struct GmMat2;
struct GmMat3;
struct GmMat4;
struct GmPlane;
struct GmQuat;

inline constexpr float kPi = 3.1415927f;

struct GmVec2 {
    float x = 0, y = 0;

    GmVec2& MultMat2(const GmMat2& rot); // see core/gm/gm_2d.h
    GmVec2& MultIso3(const GmIso3& place);

    void Archive(CClassicArchive& archive);
    bool operator==(const GmVec2&) const = default;
};
inline GmVec2 operator+(GmVec2 a, GmVec2 b) { return { a.x + b.x, a.y + b.y }; }
inline GmVec2 operator-(GmVec2 a, GmVec2 b) { return { a.x - b.x, a.y - b.y }; }
inline GmVec2 operator*(GmVec2 v, float k) { return { v.x * k, v.y * k }; }
inline float Dot(GmVec2 a, GmVec2 b) { return a.x * b.x + a.y * b.y; }

struct GmVec3 {
    float x = 0, y = 0, z = 0;

    float& operator[](u32 axis) { return (&x)[axis]; }
    float operator[](u32 axis) const { return (&x)[axis]; }
    GmVec3& operator+=(const GmVec3& v) { return *this = { x + v.x, y + v.y, z + v.z }; }
    GmVec3& operator-=(const GmVec3& v) { return *this = { x - v.x, y - v.y, z - v.z }; }
    GmVec3& operator*=(float k) { return *this = { x * k, y * k, z * k }; }
    GmVec3 operator-() const { return { -x, -y, -z }; }
    bool operator==(const GmVec3&) const = default;

    bool Normalize(); // returns false, and changes nothing, if the length is nearly 0 or not finite
    GmVec3& MultIso4(const GmIso4& place);
    GmVec3& InverseTransform(const GmIso4& place);
    GmVec3& MultMat3(const GmMat3& rot);
    GmVec3& MultMat3Transposed(const GmMat3& rot); // applies the inverse turn
    GmVec3& RotateByQuat(const GmQuat& turn);
    GmVec3& SetProjected(const GmVec3& point, const GmMat4& projection); // see core/gm/gm_mat4.h

    // Hue with saturation and value or lightness, all from 0 to 1. The hue of a grey is 0.5.
    GmVec3& SetHsvFromRgb(const GmColor& rgb);
    GmVec3& SetHslFromRgb(const GmColor& rgb);

    // The tolerance is relative to `other` alone: a component that is 0 in `other` must be 0 in this vector, too.
    bool IsNearlyEqual(const GmVec3& other) const;
    // The angle between unit vectors. It is inexact for small angles: equal vectors give 0.004.
    float GetAngle(const GmVec3& otherUnitVector) const;
    float GetSignedAngleAroundY(const GmVec3& otherUnitVector) const;

    void Archive(CClassicArchive& archive);
};
inline GmVec3 operator+(GmVec3 a, const GmVec3& b) { return a += b; }
inline GmVec3 operator-(GmVec3 a, const GmVec3& b) { return a -= b; }
inline GmVec3 operator*(GmVec3 v, float k) { return v *= k; }
inline GmVec3 operator/(const GmVec3& v, float k) { return { v.x / k, v.y / k, v.z / k }; }
inline float Dot(const GmVec3& a, const GmVec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline GmVec3 Cross(const GmVec3& a, const GmVec3& b)
{
    return { a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x };
}
inline GmVec3 Min(const GmVec3& a, const GmVec3& b)
{
    return { std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z) };
}
inline GmVec3 Max(const GmVec3& a, const GmVec3& b)
{
    return { std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z) };
}
inline GmVec3 Abs(const GmVec3& v) { return { std::fabs(v.x), std::fabs(v.y), std::fabs(v.z) }; }
inline float SquaredLength(const GmVec3& v) { return Dot(v, v); }
inline float Length(const GmVec3& v) { return std::sqrt(SquaredLength(v)); }

inline bool GmVec3::Normalize()
{
    const float squared = SquaredLength(*this);
    if (!(squared > 1e-10f && squared < std::numeric_limits<float>::max())) return false;
    *this = *this / std::sqrt(squared);
    return true;
}

struct GmVec4 {
    float x = 0, y = 0, z = 0, w = 0;

    GmVec4& SetMultMat4(const GmVec4& v, const GmMat4& matrix);
    GmVec4& SetLerp(const GmVec4& a, const GmVec4& b, float t);
    bool IsNearlyEqual(const GmVec4& other) const;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmVec4&) const = default;
};

inline GmVec4 operator+(const GmVec4& a, const GmVec4& b) { return { a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w }; }
inline GmVec4 operator*(const GmVec4& v, float k) { return { v.x * k, v.y * k, v.z * k, v.w * k }; }

// A colour has the same form as a vector, but members and tools tell colours and vectors apart.
struct GmColor {
    float r = 0, g = 0, b = 0;

    GmColor& SetRgbFromHsv(const GmVec3& hsv);
    GmColor& SetRgbFromHsl(const GmVec3& hsl);
    GmColor& SetLinearFromSrgb(const GmColor& srgb);
    GmColor& SetSrgbFromLinear(const GmColor& linear);
    // Converts linear colours from and to sRGB bytes, in the order blue, green, red.
    GmColor& SetFromSrgbBytesBgr(const std::array<u8, 3>& bytes);
    std::array<u8, 3> GetSrgbBytesBgr() const;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmColor&) const = default;
};

struct GmNat3 {
    u32 x = 0, y = 0, z = 0;
    bool operator==(const GmNat3&) const = default;
};
struct GmInt3 {
    s32 x = 0, y = 0, z = 0;
    bool operator==(const GmInt3&) const = default;
};

// A matrix of 3 by 3 numbers, stored column by column. Points are row vectors, p' = p x Rot, so the x axis is mapped to
// row 1: RotL1C1, RotL1C2, RotL1C3.
struct GmMat3 {
    float RotL1C1 = 1, RotL2C1 = 0, RotL3C1 = 0;
    float RotL1C2 = 0, RotL2C2 = 1, RotL3C2 = 0;
    float RotL1C3 = 0, RotL2C3 = 0, RotL3C3 = 1;

    GmVec3 GetAxisX() const { return { RotL1C1, RotL1C2, RotL1C3 }; }
    GmVec3 GetAxisY() const { return { RotL2C1, RotL2C2, RotL2C3 }; }
    GmVec3 GetAxisZ() const { return { RotL3C1, RotL3C2, RotL3C3 }; }

    GmMat3& SetMult(const GmMat3& first, const GmMat3& next);
    GmMat3& MultLeft(const GmMat3& next) { return SetMult(*this, next); }
    GmMat3& MultRight(const GmMat3& first) { return SetMult(first, *this); }
    GmMat3& Scale(float k);
    GmMat3& Transpose();
    // returns false, and leaves the matrix as it is, if the determinant is within 1e-5 of 0, as for a scale of 0.02
    bool Invert();
    // Sets the matrix that turns normals when `ofPoints` maps the points. `ofPoints` may scale, shear and mirror. The
    // normals need to be normalised afterwards.
    GmMat3& SetForNormals(const GmMat3& ofPoints);

    GmMat3& SetFromQuat(const GmQuat& turn);
    GmMat3& SetInterpolated(const GmMat3& a, const GmMat3& b, float t);

    // SetFromAxes takes the axes as they are. The functions that are named after directions set a turn that has exactly
    // the first direction, and the second one as nearly as possible. If the directions are zero or parallel, these
    // functions set the identity.
    GmMat3& SetFromAxes(const GmVec3& x, const GmVec3& y, const GmVec3& z);
    GmMat3& SetFromDirUp(const GmVec3& dir, const GmVec3& up);
    GmMat3& SetFromUpDir(const GmVec3& up, const GmVec3& dir);
    GmMat3& SetFromDirSide(const GmVec3& dir, const GmVec3& side);
    GmMat3& SetFromDir(const GmVec3& dir, bool pickBestAxis = false);
    GmMat3& Orthonormalize();

    // Turn the matrix further, counter-clockwise about an axis of the world.
    GmMat3& RotateX(float angle);
    GmMat3& RotateY(float angle);
    GmMat3& RotateZ(float angle);

    // Set a turn about an axis, in steps of 90 or 15 degrees. Quarter turns are free of rounding errors.
    GmMat3& SetRotXQuarterTurns(u32 count);
    GmMat3& SetRotYQuarterTurns(u32 count) { return SetRotY15DegSteps(count % 4 * 6); }
    GmMat3& SetRotY15DegSteps(u32 count);

    bool IsOrthonormal() const;
    bool IsMirroring() const;
    bool IsNearlyEqual(const GmMat3& other) const;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmMat3&) const = default;
};

// A place: turned, then moved. Maps a point as p' = p x Rot + Transl.
struct GmIso4 : GmMat3 {
    GmVec3 Transl;

    GmIso4& SetMult(const GmIso4& first, const GmIso4& next);
    GmIso4& MultLeft(const GmIso4& next) { return SetMult(*this, next); }
    GmIso4& MultRight(const GmIso4& first) { return SetMult(first, *this); }
    GmIso4& MultLeftInverse(const GmIso4& newOrigin) { return SetMult(*this, GmIso4(newOrigin).Invert()); }
    GmIso4& Invert(); // only for a place that neither scales nor shears
    // Like Invert, but also for a place that scales or shears. Returns false, and changes nothing, if the place
    // flattens everything.
    bool InvertAffine();

    GmIso4& SetFromIso3(const GmIso3& place); // maps x and y as `place` does, and leaves z as it is
    GmIso4& SetFromTransQuat(const struct GmTransQuat& pose);
    GmIso4& SetDiagTrans(const GmVec3& diagonal, const GmVec3& transl);
    GmIso4& SetLookAtUp(const GmVec3& pos, const GmVec3& target, const GmVec3& up);
    GmIso4& SetLookAt(const GmVec3& pos, const GmVec3& target, bool pickBestAxis = false);
    GmIso4& SetInterpolated(const GmIso4& a, const GmIso4& b, float t);
    GmIso4& Reflect(const GmPlane& plane);
    // returns the plane through Transl whose normal is the x, y or z axis of this place: `axis` 0, 1 or 2
    GmPlane GetAxisPlane(u32 axis) const;

    bool IsNearlyEqual(const GmIso4& other) const;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmIso4&) const = default;
};

// A rotation. Archive stores w last, but lists that files hold as they are in memory have w first.
struct GmQuat {
    float w = 1, x = 0, y = 0, z = 0;

    GmQuat Conjugate() const { return { w, -x, -y, -z }; } // returns the opposite turn

    GmQuat& SetRotX(float angle);
    GmQuat& SetRotY(float angle);
    GmQuat& SetRotZ(float angle);
    GmQuat& RotateX(float angle); // turns the rotation further, about an axis of the world
    GmQuat& RotateZ(float angle);

    // Turns about x by `pitch`, then about z by `roll`, then about y by `yaw`. The axes are those of the world, which
    // do not turn.
    GmQuat& SetFromEuler(float yaw, float pitch, float roll);
    GmVec3 GetEuler() const; // returns the angles of SetFromEuler, if `roll` is less than a quarter turn either way

    GmQuat& SetFromMat3(const GmMat3& rot);
    GmQuat& SetFromTwoVectors(const GmVec3& unitFrom, const GmVec3& unitTo); // opposite vectors give no turn
    // Set the turn about `center` from the direction of `from` to that of `to`. Return false if one of them lies at
    // `center`.
    bool SetFromArc(const GmVec3& center, const GmVec3& from, const GmVec3& to);
    bool SetFromArcLocal(const struct GmTransQuat& pose, const GmVec3& center, const GmVec3& from, const GmVec3& to);
    float GetAxisAngle(GmVec3* axis) const;

    GmQuat& Normalize();                                        // a quaternion of length 0 becomes the identity
    GmQuat& SetLerp(const GmQuat& a, const GmQuat& b, float t); // the result is not normalised
    GmQuat& Slerp(const GmQuat& a, const GmQuat& b, float t);
    GmQuat& Squad(const GmQuat& q1, const GmQuat& a, const GmQuat& b, const GmQuat& q2, float t);
    // Goes smoothly from q1 to q2, as a part of the sequence from q0 to q3.
    GmQuat& SquadSegment(const GmQuat& q0, const GmQuat& q1, const GmQuat& q2, const GmQuat& q3, float t);

    bool IsNearlyEqual(const GmQuat& other) const;

    void Archive(CClassicArchive& archive);
    void ArchiveCompressed(CClassicArchive& archive); // in three bytes, see core/gm/gm_packed.h
    bool operator==(const GmQuat&) const = default;
};
GmQuat operator*(const GmQuat& a, const GmQuat& b); // applies b, then a

// The turn and the position of an object or a joint, as animations use them.
struct GmTransQuat {
    GmQuat Rot;
    GmVec3 Trans;

    GmTransQuat Inverse() const;
    bool operator==(const GmTransQuat&) const = default;
};
// Applies b, then a: `a` is the pose of a parent, `b` that of its child.
GmTransQuat operator*(const GmTransQuat& a, const GmTransQuat& b);

// Files hold lists of most of the structs above as they are in memory.
static_assert(sizeof(GmVec2) == 8 && sizeof(GmVec3) == 12 && sizeof(GmVec4) == 16 && sizeof(GmColor) == 12);
static_assert(sizeof(GmNat3) == 12 && sizeof(GmInt3) == 12 && sizeof(GmQuat) == 16 && sizeof(GmTransQuat) == 28);
static_assert(sizeof(GmMat3) == 36 && sizeof(GmIso4) == 48);

inline GmVec3& GmVec3::MultMat3(const GmMat3& rot)
{
    return *this = { x * rot.RotL1C1 + y * rot.RotL2C1 + z * rot.RotL3C1,
                     x * rot.RotL1C2 + y * rot.RotL2C2 + z * rot.RotL3C2,
                     x * rot.RotL1C3 + y * rot.RotL2C3 + z * rot.RotL3C3 };
}

inline GmVec3& GmVec3::MultMat3Transposed(const GmMat3& rot)
{
    return *this = { x * rot.RotL1C1 + y * rot.RotL1C2 + z * rot.RotL1C3,
                     x * rot.RotL2C1 + y * rot.RotL2C2 + z * rot.RotL2C3,
                     x * rot.RotL3C1 + y * rot.RotL3C2 + z * rot.RotL3C3 };
}

inline GmVec3& GmVec3::MultIso4(const GmIso4& place) { return MultMat3(place) += place.Transl; }
inline GmVec3& GmVec3::InverseTransform(const GmIso4& place)
{
    return (*this -= place.Transl).MultMat3Transposed(place);
}

template <> inline constexpr EMwParam ParamKind<GmVec2> = EMwParam::Vec2;
template <> inline constexpr EMwParam ParamKind<GmVec3> = EMwParam::Vec3;
template <> inline constexpr EMwParam ParamKind<GmVec4> = EMwParam::Vec4;
template <> inline constexpr EMwParam ParamKind<GmColor> = EMwParam::Color;
template <> inline constexpr EMwParam ParamKind<GmNat3> = EMwParam::Nat3;
template <> inline constexpr EMwParam ParamKind<GmInt3> = EMwParam::Int3;
template <> inline constexpr EMwParam ParamKind<GmIso4> = EMwParam::Iso4;
template <> inline constexpr EMwParam ParamKind<GmQuat> = EMwParam::Quat;
