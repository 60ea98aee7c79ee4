#pragma once

#include "core/text/text.h"

// Conversions that parameter texts name by a keyword, for values written in other units than the engine's.
enum class EMwUnit : u32 { None, DegToRad, RadToDeg, KnotToMs, MsToKnot };

bool UnitCodeFromKeyword(std::string_view keyword, EMwUnit* unit);
float ConvertUnit(EMwUnit unit, float value);
void ApplyUnitToText(EMwUnit unit, CFastStringInt& number);
