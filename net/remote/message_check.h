#pragma once

#include <string_view>

// The XML-RPC library trusts what it reads: it calls itself for each level, compares each attribute and member with all
// others and lets entities grow without end. So whatever a stranger sent passes here first.
bool IsSafeMessage(std::string_view xml);
