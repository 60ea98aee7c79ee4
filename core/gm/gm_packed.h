#pragma once

#include "core/gm/gm.h"

// Positions, directions and turns in few bytes, as replays, packets and some resources hold them. A value outside a
// range is stored as its limit.

template <u32 Size> using GmPacked = std::array<u8, Size>;

GmPacked<3> EncodeFixed24(float x); // steps of 2 mm, from -16.7 km to 16.7 km
float DecodeFixed24(const GmPacked<3>& bytes);
GmPacked<9> EncodeVec3Fixed24(const GmVec3& v);
GmVec3 DecodeVec3Fixed24(const GmPacked<9>& bytes);

// Unit vectors as azimuth and elevation.
GmPacked<2> EncodeDirection8(const GmVec3& dir);
GmVec3 DecodeDirection8(const GmPacked<2>& bytes);
GmPacked<4> EncodeDirection16(const GmVec3& dir);
GmVec3 DecodeDirection16(const GmPacked<4>& bytes);

// Three fields of ten bits for components from -1 to 1, cut towards 0.
u32 EncodeNormal10(const GmVec3& normal);
GmVec3 DecodeNormal10(u32 word);

// The logarithm of the length, then the direction: as precise for small vectors as for large ones.
GmPacked<4> EncodeVectorLog(const GmVec3& v);
GmVec3 DecodeVectorLog(const GmPacked<4>& bytes);

// A rotation is packed as half its angle, followed by its axis.
GmPacked<3> EncodeRotation8(const GmQuat& turn);
GmQuat DecodeRotation8(const GmPacked<3>& bytes);
GmPacked<6> EncodeRotation16(const GmQuat& turn);
GmQuat DecodeRotation16(const GmPacked<6>& bytes);

inline float DecodeByte11(u8 byte) { return float(s8(byte)) / 127; }                // -1 to 1
inline float DecodeAngle16(s16 angle) { return float(angle) * 6.2831855f / 32767; } // from -2 pi to 2 pi
