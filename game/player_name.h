#pragma once

#include "core/text/text.h"

// Cuts a name to the length that messages carry, and to one line. Returns true if anything had to go.
bool NormalizePlayerName(CFastStringInt& name);
// Cuts a text that players tell of themselves, because all such texts go to everybody in the session whenever one of
// them changes.
void LimitSharedText(CFastStringInt& text, size_t longest = 512); // `longest`: in bytes of UTF-8
void LimitSharedText(CFastString& text, size_t longest = 512);
CFastString MakeLoginFromName(std::u16string_view name); // empty if the name has no letters for a login
