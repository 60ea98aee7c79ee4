#pragma once

#include "core/text/text.h"

// Removes line ends from a name, and cuts it to the length that messages carry. Returns true if the name has changed.
bool NormalizePlayerName(CFastStringInt& name);
// Cuts a text that players tell of themselves, because all such texts go to everybody in the session whenever one of
// them changes.
void LimitSharedText(CFastStringInt& text, size_t longest = 512); // `longest`: in bytes of UTF-8
void LimitSharedText(CFastString& text, size_t longest = 512);
CFastString MakeLoginFromName(std::u16string_view name); // empty if nothing of the name fits into a login
