#pragma once

#include "core/text/text.h"

// Returns a rank as results show it, in the user's language: 1st, 2nd, 23rd, 11th.
CFastStringInt FormatOrdinal(u32 number, bool isNumberOnly = false);
