#pragma once

#include "core/text/text.h"

// Conversions that ".kvz.xml" files name by a keyword, for values in other units than the members have.
enum class EMwUnitConversion : u32 { None, DegToRad, RadToDeg, KnotToMs, MsToKnot };

bool UnitCodeFromKeyword(std::string_view keyword, EMwUnitConversion* unit);
float ConvertUnit(EMwUnitConversion unit, float value);
void ApplyUnitToText(EMwUnitConversion unit, CFastStringInt& number);
