#pragma once

#include <string_view>

// The XML-RPC library trusts what it reads: it calls itself for each level, compares each attribute and member with all
// others, lets entities grow without end and crashes where an <i8>, which no method takes, is no number. So whatever a
// stranger sent passes here first.
bool IsSafeMessage(std::string_view xml);
