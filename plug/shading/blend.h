/*
 * Names the ways in which a new colour (Src) is combined with the one already in the target (Dst),
 * and gives ready pairs of factors for common cases. With the operation Add, the result is Src
 * colour * Src factor + Dst colour * Dst factor.
 */
#pragma once

#include "core/class_info.h"

// How much of a colour goes into the blend.
enum class EGxBlendFactor : u32 {
    Zero,
    One,
    SrcColor,
    OneMinusSrcColor,
    SrcAlpha,
    OneMinusSrcAlpha,
    DstColor,
    OneMinusDstColor,
    DstAlpha,
    OneMinusDstAlpha,
    SrcAlphaSat,
    Constant,
    OneMinusConstant,
};
// The texts are matched to the values by position, so a new factor must be put at the same place
// in both lists.
template <>
inline constexpr SMwEnum EnumOf<EGxBlendFactor> = { "EGxBlendFactor::",
                                                    { "0", "1", "SrcColor", "1-SrcColor", "SrcAlpha", "1-SrcAlpha",
                                                      "DstColor", "1-DstColor", "DstAlpha", "1-DstAlpha", "SrcAlphaSat",
                                                      "Constant", "1-Constant" } };

enum class EGxBlendOp : u32 { Add, SrcMinusDst, DstMinusSrc, Min, Max };
template <>
inline constexpr SMwEnum EnumOf<EGxBlendOp> = { "EGxBlendOp::", { "Add", "Src-Dst", "Dst-Src", "Min", "Max" } };

enum class EGxColorSpace : u32 { Linear, Srgb };
template <> inline constexpr SMwEnum EnumOf<EGxColorSpace> = { "EGxColorSpace::", { "Linear", "sRGB" } };

struct SPlugBlend {
    EGxBlendFactor Src, Dst;
    bool operator==(const SPlugBlend&) const = default;
};
inline constexpr SPlugBlend kBlendOpaque = { EGxBlendFactor::One, EGxBlendFactor::Zero };
// With a source alpha of 0.25, the result is a quarter of the new colour and three quarters of the
// old.
inline constexpr SPlugBlend kBlendAlpha = { EGxBlendFactor::SrcAlpha, EGxBlendFactor::OneMinusSrcAlpha };
inline constexpr SPlugBlend kBlendAdditive = { EGxBlendFactor::One, EGxBlendFactor::One };
inline constexpr SPlugBlend kBlendModulate = { EGxBlendFactor::DstColor, EGxBlendFactor::Zero };
// Both products are source * target, so the sum is twice that. A source of 0.5 leaves the target
// as it is, and a brighter one lightens it.
inline constexpr SPlugBlend kBlendModulateTwice = { EGxBlendFactor::DstColor, EGxBlendFactor::SrcColor };
