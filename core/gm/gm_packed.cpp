/*
 * Turns numbers, vectors and rotations into short byte arrays and back. An encoder scales its
 * values to the range of an integer type, cuts them with Truncated and lines up the bytes with
 * Join; the decoder fetches them with At from the same offsets and undoes the scaling. Rotations
 * and logarithmic vectors reuse the direction code for their axis or direction. Scales, offsets
 * and byte order must therefore change on both sides at once, and data already stored would then
 * read differently.
 */
#include "core/gm/gm_packed.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <algorithm>
#include <cstring>

// Rounds towards zero, and keeps the number within the range of the type.
template <class Code> static Code Truncated(float x)
{
    // Casting a float that is outside the range of the type is undefined, so the clamp has to come
    // first. For s8, 130 gives 127, -3.9 gives -3 and NaN gives -128. Floats hold the limits of
    // 8-bit and 16-bit types exactly.
    return Code(ClampReal(x, float(std::numeric_limits<Code>::min()), float(std::numeric_limits<Code>::max())));
}

// Puts the bytes of all arguments one after the other. A number begins with its lowest byte, as in files.
template <class... Codes> static auto Join(const Codes&... codes)
{
    GmPacked<(sizeof(Codes) + ...)> bytes;
    u8* to = bytes.data();
    ((std::memcpy(to, &codes, sizeof codes), to += sizeof codes), ...);
    return bytes;
}

template <class Code, size_t Size> static Code At(const std::array<u8, Size>& bytes, u32 offset)
{
    Code code;
    // Copies the bytes because `offset` need not be aligned for the type.
    std::memcpy(&code, &bytes[offset], sizeof code);
    return code;
}

static constexpr float kStep = 0.002f;

GmPacked<3> EncodeFixed24(float x)
{
    // The offset 0x800000 makes the number unsigned: the lowest value becomes 0, and zero lies in
    // the middle.
    const u32 n = 0x800000 + u32(s32(ClampReal(x / kStep, -0x800000, 0x7FFFFF)));
    // The highest byte comes first, then the lower 16 bits with their low byte first: 0x8001F3
    // gives 80 F3 01.
    return { u8(n >> 16), u8(n), u8(n >> 8) };
}

float DecodeFixed24(const GmPacked<3>& b) { return float((b[0] << 16 | b[2] << 8 | b[1]) - 0x800000) * kStep; }

GmPacked<9> EncodeVec3Fixed24(const GmVec3& v)
{
    return Join(EncodeFixed24(v.x), EncodeFixed24(v.y), EncodeFixed24(v.z));
}

GmVec3 DecodeVec3Fixed24(const GmPacked<9>& bytes)
{
    const auto axis = [&](u32 i) { return DecodeFixed24(At<GmPacked<3>>(bytes, i * 3)); };
    return { axis(0), axis(1), axis(2) };
}

static constexpr float kQuarter = kPi / 2;

template <class Code> struct SDirection {
    Code Azimuth, Elevation;
};

template <class Code> static SDirection<Code> EncodeDirection(const GmVec3& dir)
{
    constexpr float kMax = std::numeric_limits<Code>::max();
    const float elevation = std::asin(ClampReal(dir.z, -1, 1)), c = std::cos(elevation);
    // At the poles `c` is nearly 0 and the azimuth has no meaning, so it is set to 0 instead of
    // dividing by `c`.
    float azimuth = std::fabs(c) < 1e-5f ? 0 : std::acos(ClampReal(dir.x / c, -1, 1));
    // The arc cosine only gives 0 to pi, so the side comes from y. For example, (0, -1, 0) has the
    // azimuth -pi / 2, which s8 stores as -63.5 cut to -63.
    if (c * dir.y < 0) azimuth = -azimuth;
    return { Truncated<Code>(azimuth * kMax / kPi), Truncated<Code>(elevation * kMax / kQuarter) };
}

template <class Code> static GmVec3 DecodeDirection(const SDirection<Code>& code)
{
    constexpr float kMax = std::numeric_limits<Code>::max();
    const float azimuth = float(code.Azimuth) * kPi / kMax, elevation = float(code.Elevation) * kQuarter / kMax;
    const float c = std::cos(elevation);
    return { std::cos(azimuth) * c, std::sin(azimuth) * c, std::sin(elevation) };
}

GmPacked<2> EncodeDirection8(const GmVec3& dir) { return Join(EncodeDirection<s8>(dir)); }
GmVec3 DecodeDirection8(const GmPacked<2>& bytes) { return DecodeDirection(At<SDirection<s8>>(bytes, 0)); }
GmPacked<4> EncodeDirection16(const GmVec3& dir) { return Join(EncodeDirection<s16>(dir)); }
GmVec3 DecodeDirection16(const GmPacked<4>& bytes) { return DecodeDirection(At<SDirection<s16>>(bytes, 0)); }

// Marks a vector without length. Real lengths start at 1e-5, whose code is about -11513, so they
// never get this code. A length of NaN does, through the clamp in Truncated, and reads back as the
// zero vector.
static constexpr s16 kNoLength = -32768;

u32 EncodeNormal10(const GmVec3& normal)
{
    u32 word = 0;
    // Each field is a ten-bit two's complement number: -1 becomes -511, stored as 0x201. A
    // component that is infinite or NaN leaves its field 0.
    for (u32 axis = 0; axis < 3; ++axis)
        if (const float c = normal[axis]; std::isfinite(c))
            word |= (u32(s32(std::clamp(c, -1.f, 1.f) * 511)) & 0x3FF) << 10 * axis;
    return word;
}

GmVec3 DecodeNormal10(u32 word)
{
    // Moves the top bit of the field to bit 31, so that shifting back to the right extends the
    // sign.
    const auto field = [&](u32 shift) { return float(s32(word << (22 - shift)) >> 22) / 511.f; };
    return { field(0), field(10), field(20) };
}

GmPacked<4> EncodeVectorLog(const GmVec3& v)
{
    const float length = Length(v);
    if (length < 1e-5f) return Join(kNoLength, SDirection<s8>{});
    // A step of the code changes the length by 0.1 percent. The length 0.01 has the logarithm
    // -4.605 and the code -4605.
    return Join(Truncated<s16>(std::log(length) * 1000), EncodeDirection<s8>(v / length));
}

GmVec3 DecodeVectorLog(const GmPacked<4>& bytes)
{
    const s16 code = At<s16>(bytes, 0);
    return code == kNoLength ? GmVec3() : DecodeDirection(At<SDirection<s8>>(bytes, 2)) * std::exp(float(code) / 1000);
}

template <class Angle, class Axis> static auto EncodeRotation(const GmQuat& q)
{
    GmVec3 axis = { q.x, q.y, q.z };
    const float length = Length(axis);
    // Without a turn there is no axis to normalize. Any unit axis does, as the sine that
    // multiplies it in DecodeRotation is then close to 0.
    axis = length < 1e-5f ? GmVec3{ 1, 0, 0 } : axis / length;
    // Half the angle lies between 0 and pi, which suits an unsigned type. A negative `w` gives
    // more than pi / 2, so the signs of the quaternion survive the round trip.
    const float half = std::acos(ClampReal(q.w, -1, 1));
    return Join(Truncated<Angle>(half * std::numeric_limits<Angle>::max() / kPi), EncodeDirection<Axis>(axis));
}

template <class Angle, class Axis, size_t Size> static GmQuat DecodeRotation(const std::array<u8, Size>& bytes)
{
    const float half = float(At<Angle>(bytes, 0)) * kPi / std::numeric_limits<Angle>::max(), s = std::sin(half);
    const GmVec3 axis = DecodeDirection(At<SDirection<Axis>>(bytes, sizeof(Angle)));
    return { std::cos(half), s * axis.x, s * axis.y, s * axis.z };
}

GmPacked<3> EncodeRotation8(const GmQuat& turn) { return EncodeRotation<u8, s8>(turn); }
GmQuat DecodeRotation8(const GmPacked<3>& bytes) { return DecodeRotation<u8, s8>(bytes); }
GmPacked<6> EncodeRotation16(const GmQuat& turn) { return EncodeRotation<u16, s16>(turn); }
GmQuat DecodeRotation16(const GmPacked<6>& bytes) { return DecodeRotation<u16, s16>(bytes); }

void GmQuat::ArchiveCompressed(CClassicArchive& archive)
{
    GmPacked<3> bytes = EncodeRotation8(*this);
    archive.DoNat8(&bytes[0]);
    archive.DoData(&bytes[1], 2);
    // Writing leaves the rotation at its full precision. When reading, the bytes encoded above
    // only serve as a place for those from the archive.
    if (!archive.IsWriting) *this = DecodeRotation8(bytes);
}
