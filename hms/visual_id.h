#pragma once

#include "platform/types.h"

// Which of the special views and passes show an item. Shaders have the same bits.
enum EHmsVId : u16 {
    kVIdReflected = 1 << 0,
    kVIdReflectMirror = 1 << 1,
    kVIdRefracted = 1 << 2,
    kVIdViewDepBump = 1 << 3,
    kVIdViewDepOcclusion = 1 << 4,
    kVIdOnlyRefracted = 1 << 5,
    kVIdHideWhenUnderground = 1 << 6,
    kVIdHideWhenOverground = 1 << 7,
    kVIdHideAlways = 1 << 8,
    kVIdViewDepWindIntens = 1 << 9,
    kVIdBackground = 1 << 10,
    kVIdGrassRGB = 1 << 11,
    kVIdLightGenP = 1 << 12,
    kVIdVehicle = 1 << 13,
    kVIdHideOnlyDirect = 1 << 14,
    kVIdInvisibleStopBounce = 1 << 15,
};

inline u16 WithVId(u16 flags, EHmsVId id, bool isSet) { return u16(isSet ? flags | id : flags & ~id); }

// Selects the items, or the shaders of scenery, whose bits are the same as those of `Ref` within `Mask`.
struct SHmsVIdFilter {
    u16 Mask = kVIdViewDepBump | kVIdViewDepOcclusion | kVIdOnlyRefracted | kVIdHideAlways | kVIdViewDepWindIntens |
               kVIdInvisibleStopBounce;
    u16 Ref = 0;
};

// Class-table members for the bits of a word of EHmsVId. As with BITS, a class that must react to changes declares
// OnBitFieldSet().
// clang-format off
#define VID_BIT(prefix, name, word) VALUE(bool, prefix##name, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        out.Store(bool(static_cast<Self&>(nod).word & kVId##name)); \
    }, EMwParam::Bool}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        Self& self = static_cast<Self&>(nod); \
        self.word = WithVId(self.word, kVId##name, *static_cast<const bool*>(value)); \
        [](auto& object) { if constexpr (requires { object.OnBitFieldSet(); }) object.OnBitFieldSet(); }(self); \
    }, EMwParam::Bool})
#define VID_BITS(prefix, word) \
    VID_BIT(prefix, Reflected, word), VID_BIT(prefix, ReflectMirror, word), VID_BIT(prefix, Refracted, word), \
    VID_BIT(prefix, ViewDepBump, word), VID_BIT(prefix, ViewDepOcclusion, word), VID_BIT(prefix, OnlyRefracted, word), \
    VID_BIT(prefix, HideWhenUnderground, word), VID_BIT(prefix, HideWhenOverground, word), \
    VID_BIT(prefix, HideAlways, word), VID_BIT(prefix, ViewDepWindIntens, word), VID_BIT(prefix, Background, word), \
    VID_BIT(prefix, GrassRGB, word), VID_BIT(prefix, LightGenP, word), VID_BIT(prefix, Vehicle, word), \
    VID_BIT(prefix, HideOnlyDirect, word), VID_BIT(prefix, InvisibleStopBounce, word)
// clang-format on
