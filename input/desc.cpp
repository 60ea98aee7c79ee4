/*
 * Fills the table of the engine's inputs when the program starts, and converts input values to 24
 * bits and back. The kind of the input decides the format, so both directions must be given the
 * same kind. Fractions are cut off, so a real value may come back slightly smaller in size.
 */
#include "input/desc.h"

#include "core/gm/gm_real.h"

static EInputValueKind KindOf(std::string_view name)
{
    using enum EInputValueKind;
    constexpr std::pair<std::string_view, EInputValueKind> kNoButtons[] = {
        { "Internal", Internal },    { "_TextChar", Integer }, { "_MouseX", Axis },    { "_MouseY", Axis },
        { "_MouseZ", RelativeAxis }, { "_MenuPov", Pov },      { "_MenuXAxis", Axis }, { "_MenuYAxis", Axis },
    };
    const auto found = std::ranges::find(kNoButtons, name, &std::pair<std::string_view, EInputValueKind>::first);
    return found == std::end(kNoButtons) ? Button : found->second;
}

SInputDesc g_Inputs[std::size(kInputNames)];
static const bool s_AreInputsNamed = [] {
    for (u32 i = 0; i < std::size(kInputNames); ++i)
        g_Inputs[i] = { .Kind = KindOf(kInputNames[i]), .Name = CFastString(kInputNames[i]) };
    g_Inputs[0].DeviceIndex = 0;
    return true;
}();

constexpr u32 kBits = 0xFFFFFF;
// Moves bit 23 to the sign bit and back, so that 0xFFFFFF becomes -1.
static s32 SignExtend(u32 bits) { return s32(bits << 8) >> 8; }

u32 PackInputValue(EInputValueKind kind, u32 value)
{
    const float real = std::bit_cast<float>(value);
    switch (kind) {
    case EInputValueKind::Button:
        return value != 0;
    case EInputValueKind::Axis:
        // Signed 24 bits with 16 for the fraction reach just below 128, so the limit of 125 fits.
        // For example, 1.5 becomes 98304.
        return u32(s32(ClampReal(real, -125, 125) * 65536)) & kBits;
    case EInputValueKind::Pov:
        // 0 is kept for the centred hat, so angles start at 100. 90 degrees become 16383 + 100 =
        // 16483, which unpacks to just under 90.
        return real < -0.5f ? 0 : u32(ClampReal(real / 360 * 65535, 0, 65535)) + 100;
    case EInputValueKind::RelativeAxis:
        return u32(s32(ClampReal(real, -32767, 32767) * 256)) & kBits;
    case EInputValueKind::Integer:
        return value & kBits;
    case EInputValueKind::Internal:
        return 1234;
    }
    return 0;
}

u32 UnpackInputValue(EInputValueKind kind, u32 bits)
{
    bits &= kBits;
    switch (kind) {
    case EInputValueKind::Axis:
        return std::bit_cast<u32>(float(SignExtend(bits)) / 65536);
    case EInputValueKind::RelativeAxis:
        return std::bit_cast<u32>(float(SignExtend(bits)) / 256);
    case EInputValueKind::Pov:
        return std::bit_cast<u32>(bits == 0 ? kHatCentred : float(u16(bits - 100)) * 360 / 65535);
    default:
        return bits;
    }
}
