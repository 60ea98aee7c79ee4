#pragma once

#include "core/members/member_path.h"

// The form in which an entry shows a value. Unknown becomes the form that fits the bound member.
enum class EEntryType : u32 {
    Unknown,
    Natural,
    Integer,
    Real,
    String,
    TimeMmSsCc, // all times are in milliseconds, but for SecondsHhMm
    TimeHhMmSs,
    RealFormated,
    TimeMmSs,
    Ascii7bit,
    Real3decimals,
    TimeHhMmSs_24,
    TimeHhMm,
    Percent,
    Hexa,
    TimeHhMmSsOrMmSs,
    SecondsHhMm, // in seconds
};
template <>
inline constexpr SMwEnum EnumOf<EEntryType> = {
    "",
    { "Unknown", "Natural", "Integer", "Real", "String", "TimeMmSsCc", "TimeHhMmSs", "RealFormated", "TimeMmSs",
      "Ascii7bit", "Real3decimals", "TimeHhMmSs_24", "TimeHhMm", "%", "Hexa", "TimeHhMmSsOrMmSs" }
};

bool IsEntryValue(EMwParam kind);
CFastStringInt FormatEntryValue(const SMwMemberPath::STargetInfo& target, const void* value, EEntryType* typeToCorrect);
// Stores the value that `text` stands for. Where a number is expected, a text without a number gives 0. Returns false
// for a real number that is too large, for a vector without three numbers, and for kinds that entries cannot show.
bool ParseEntryValue(EMwParam kind, EEntryType type, const CFastStringInt& text, SMwParamValue* value);
// Returns the characters that can be typed. An empty result stands for all, or for all of ASCII with Ascii7bit.
std::string_view GetEntryCharacters(EEntryType type);
