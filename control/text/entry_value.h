#pragma once

#include "core/members/member_path.h"

// In which form an entry shows a value. Unknown becomes the one that fits the bound member.
enum class EEntryType : u32 {
    Unknown,
    Natural,
    Integer,
    Real,
    String,
    TimeMmSsCc, // all times are in milliseconds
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
    SecondsHhMm, // but these
};
template <>
inline constexpr SMwEnum EnumOf<EEntryType> = {
    "",
    { "Unknown", "Natural", "Integer", "Real", "String", "TimeMmSsCc", "TimeHhMmSs", "RealFormated", "TimeMmSs",
      "Ascii7bit", "Real3decimals", "TimeHhMmSs_24", "TimeHhMm", "%", "Hexa", "TimeHhMmSsOrMmSs" }
};

bool IsEntryValue(EMwParam kind);
CFastStringInt FormatEntryValue(const SMwMemberPath::STarget& target, const void* value, EEntryType* type);
// Texts that are no number give 0. False where nothing is to be written.
bool ParseEntryValue(EMwParam kind, EEntryType type, const CFastStringInt& text, SMwParamValue* value);
std::string_view GetEntryCharacters(EEntryType type); // that can be typed; empty: all
