#pragma once

#include "core/text/text.h"

// Conversions that ".kvz.xml" files name by a keyword, for values in other units than the members have.
enum class EMwUnit : u32 { None, DegToRad, RadToDeg, KnotToMs, MsToKnot };

bool UnitCodeFromKeyword(std::string_view keyword, EMwUnit* unit);
float ConvertUnit(EMwUnit unit, float value);
void ApplyUnitToText(EMwUnit unit, CFastStringInt& number);
