#pragma once

#include "core/text/text.h"

// Whether somebody has typed enough for a name or a search. One letter of Asia is a word: the bytes count.
inline bool IsLongEnough(std::u16string_view typed, size_t shortest) { return ToUtf8(typed).size() >= shortest; }
