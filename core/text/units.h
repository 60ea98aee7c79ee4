#pragma once

#include "core/text/text.h"

// Conversions that ".kvz.xml" files name by a keyword, for values in other units than the members have.
enum class EMwUnitConversion : u32 { None, DegToRad, RadToDeg, KnotToMs, MsToKnot };

bool UnitCodeFromKeyword(std::string_view keyword, EMwUnitConversion* conversion);
float ConvertUnit(EMwUnitConversion conversion, float value);
void ApplyUnitToText(EMwUnitConversion conversion, CFastStringInt& number);
