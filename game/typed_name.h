#pragma once

#include "core/text/text.h"

// Returns whether a typed text is long enough for a name or a search. The length is counted in bytes, because in Asia
// one letter can be a word.
inline bool IsLongEnough(std::u16string_view typed, size_t minUtf8Bytes)
{
    return Trim(ToUtf8(typed)).size() >= minUtf8Bytes;
}
