#pragma once

#include "core/class_info.h"

enum class EObjectInfoType : u32 { Undefined, Ornament, Item, Character, Vehicle };
template <>
inline constexpr SMwEnum EnumOf<EObjectInfoType> = { "EObjectInfoType::",
                                                     { "Undefined", "Ornament", "Item", "Character", "Vehicle" } };

// Files may hold any number as a type. The functions below return false for unknown types.
inline bool IsVehicleType(EObjectInfoType type) { return type == EObjectInfoType::Vehicle; }
inline bool IsOrnamentType(EObjectInfoType type) { return type == EObjectInfoType::Ornament; }
inline bool IsPlaceableType(EObjectInfoType type) { return u32(type) - 1 < 4; }
inline bool IsNonOrnamentType(EObjectInfoType type) { return IsPlaceableType(type) && !IsOrnamentType(type); }
