#pragma once

#include "core/text/text.h"

// As long as messages carry it, and on one line. True when anything had to go.
bool NormalizePlayerName(CFastStringInt& name);
CFastString MakeLoginFromName(std::u16string_view name); // for who has no account
