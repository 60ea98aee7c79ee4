#pragma once

#include "core/text/text.h"

// Returns how many bytes of a UTF-8 text fit into `maxSize`, without cutting its last character.
size_t GetFittingUtf8Size(std::string_view text, size_t maxSize);

// Writes each byte as two hexadecimal digits.
CFastString BytesToHex(std::string_view bytes, bool prefix0x = false);
// Reads bytes from hexadecimal digits, which may stand behind "0x". Returns false if the text holds other characters,
// or an odd number of digits.
bool ParseHexBytes(std::string_view text, CFastString* bytes);

CFastString Base64Encode(std::string_view bytes);
// returns false only if the length is no multiple of 4; characters outside the alphabet count as zero
bool Base64Decode(std::string_view text, CFastString* bytes);

// Writes bytes as a short name of letters, digits and '_'. The bytes count as one little-endian number, so bytes of 0
// at the end are lost. The name begins with the lowest digit of this number.
CFastString EncodeBase63(std::string_view bytes);
bool DecodeBase63(std::string_view text, size_t maxSize, CFastString* bytes);

// Encodes one value within a URL. With `keepPrintable`, ASCII characters stay as they are.
CFastString UrlEncode(std::u16string_view text, bool keepPrintable = false);
CFastStringInt UrlDecode(std::string_view text);
// UrlEncodeInPlace encodes a whole URL. It keeps the characters that separate its parts, and each '%', so that what is
// already encoded stays as it is.
void UrlEncodeInPlace(CFastString& url);
void UrlDecodeInPlace(CFastString& url);
