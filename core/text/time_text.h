#pragma once

#include "core/text/text.h"

// Times in milliseconds as users see them. -1 is no time: "???".
CFastString FormatTimeWithHundredths(s32 ms); // "1:01.23", "1:02:03.45", "-0:05.00"
CFastString FormatTimeHMS(s32 ms);
CFastString FormatTimeHoursMinutes(s32 ms);
CFastString FormatTimeMinutesSeconds(s32 ms); // leaves out whole hours: "2:03" for 1:02:03

// Numbers that are missing at the end count as 0, but ParseTimeWithHundredths reads hours only if all four numbers are
// there. The functions return false, and leave `ms` as it is, if the text does not begin with a number.
bool ParseTimeWithHundredths(std::string_view text, s32* ms); // "1:2.3", "1:2:3.4", "5" for minutes
bool ParseTimeHMS(std::string_view text, s32* ms);
bool ParseTimeHoursMinutes(std::string_view text, s32* ms);
bool ParseTimeMinutesSeconds(std::string_view text, s32* ms);

// Lengths of time in milliseconds. They are never negative, and may be twice as long as an s32 can hold. 0xFFFFFFFF is
// no time: "???".
CFastString FormatDurationHMS(u32 ms);
bool ParseDurationHMS(std::string_view text, u32* ms);
