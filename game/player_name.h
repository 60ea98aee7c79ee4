#pragma once

#include "core/text/text.h"

// As long as messages carry it, and on one line. True when anything had to go.
bool NormalizePlayerName(CFastStringInt& name);
// What else players tell of themselves goes to everybody in the session, whenever anything of it changes.
void CutToldText(CFastStringInt& text, size_t longest = 512); // bytes of UTF-8
void CutToldText(CFastString& text, size_t longest = 512);
CFastString MakeLoginFromName(std::u16string_view name); // for who has no account
