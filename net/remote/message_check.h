#pragma once

#include <string_view>

// Returns whether the XML-RPC library can read a message safely. Every message from outside must be checked first,
// because the library trusts what it reads: it calls itself for each level, compares each attribute and member with all
// others, lets entities grow without end and crashes if an <i8>, which no method takes, is no number.
bool IsSafeMessage(std::string_view xml);
