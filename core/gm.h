#pragma once

#include "core/class_info.h"

#include <cmath>

// Positions, directions, turns and places in 32-bit floats. The storage orders are those of the files.

class CClassicArchive;

struct GmVec2 {
    float x = 0, y = 0;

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

    void Archive(CClassicArchive& archive);
};
inline GmVec3 operator+(GmVec3 a, const GmVec3& b) { return a += b; }
inline GmVec3 operator-(GmVec3 a, const GmVec3& b) { return a -= b; }
inline GmVec3 operator*(GmVec3 v, float k) { return v *= k; }
inline float Dot(const GmVec3& a, const GmVec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline GmVec3 Cross(const GmVec3& a, const GmVec3& b)
{
    return { a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x };
}
inline float SquaredLength(const GmVec3& v) { return Dot(v, v); }
inline float Length(const GmVec3& v) { return std::sqrt(SquaredLength(v)); }

struct GmVec4 {
    float x = 0, y = 0, z = 0, w = 0;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmVec4&) const = default;
};

// A colour is stored like a vector; members and tools tell them apart.
struct GmColor {
    float r = 0, g = 0, b = 0;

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

// Stored column by column. A point is a line: p' = p x Rot, so line 1 is where the x axis goes.
struct GmMat3 {
    float RotL1C1 = 1, RotL2C1 = 0, RotL3C1 = 0;
    float RotL1C2 = 0, RotL2C2 = 1, RotL3C2 = 0;
    float RotL1C3 = 0, RotL2C3 = 0, RotL3C3 = 1;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmMat3&) const = default;
};

// A place: turned, then moved. Maps a point as p' = p x Rot + Transl.
struct GmIso4 : GmMat3 {
    float TranslX = 0, TranslY = 0, TranslZ = 0;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmIso4&) const = default;
};

// A turn; files hold w last.
struct GmQuat {
    float w = 1, x = 0, y = 0, z = 0;

    void Archive(CClassicArchive& archive);
    bool operator==(const GmQuat&) const = default;
};

template <> inline constexpr EMwParam ParamKind<GmVec2> = EMwParam::Vec2;
template <> inline constexpr EMwParam ParamKind<GmVec3> = EMwParam::Vec3;
template <> inline constexpr EMwParam ParamKind<GmVec4> = EMwParam::Vec4;
template <> inline constexpr EMwParam ParamKind<GmColor> = EMwParam::Color;
template <> inline constexpr EMwParam ParamKind<GmNat3> = EMwParam::Nat3;
template <> inline constexpr EMwParam ParamKind<GmInt3> = EMwParam::Int3;
template <> inline constexpr EMwParam ParamKind<GmIso4> = EMwParam::Iso4;
template <> inline constexpr EMwParam ParamKind<GmQuat> = EMwParam::Quat;
