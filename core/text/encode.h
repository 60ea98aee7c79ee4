#pragma once

#include "core/text/text.h"

// How much of this UTF-8 text fits into so many bytes, without half a character at its end.
size_t GetFittingUtf8(std::string_view text, size_t maxSize);

// Bytes as text, and back.
CFastString BytesToHex(std::string_view bytes, bool prefix0x = false);
bool ParseHexBytes(std::string_view text, CFastString* bytes); // stops at the first other character

CFastString Base64Encode(std::string_view bytes);
bool Base64Decode(std::string_view text, CFastString* bytes); // other characters count as zero

// One little-endian number, its lowest digit first: short names made of letters, digits and '_'.
CFastString EncodeBase63(std::string_view bytes);
bool DecodeBase63(std::string_view text, size_t maxSize, CFastString* bytes);

// A value within a URL; keepPrintable changes only what is not ASCII.
CFastString UrlEncode(std::u16string_view text, bool keepPrintable = false);
CFastStringInt UrlDecode(std::string_view text);
// A whole URL: what parts it stays.
void UrlEncodeInPlace(CFastString& url);
void UrlDecodeInPlace(CFastString& url);
