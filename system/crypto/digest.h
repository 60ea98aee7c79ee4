#pragma once

#include "core/stream.h"

#include <array>

using SMd5 = std::array<u8, 16>;
using SSha1 = std::array<u8, 20>;
using SSha256 = std::array<u8, 32>;

SMd5 ComputeMd5(std::string_view data);
SSha1 ComputeSha1(std::string_view data);
SSha256 ComputeSha256(std::string_view data);
u64 ComputeCrc64(std::string_view data);
// Reads at most `count` bytes from the stream's position on. Returns false, and leaves `digest` as it was, if they
// cannot be read.
bool Md5OfStream(CClassicBuffer& stream, SMd5* digest, u32 count = 0xFFFFFFFF);
bool Sha256OfStream(CClassicBuffer& stream, SSha256* digest, u32 count = 0xFFFFFFFF);

SMd5 HmacMd5(std::span<const u8, 16> key, std::string_view data);
SSha256 HmacSha256(std::span<const u8, 32> key, std::string_view data);

void RandomBytes(std::span<u8> bytes); // fills `bytes` with values that nobody can predict

// Makes a value that can later tell whether somebody knows the text, without storing the text. The same text gives
// another value each time. An empty text gives zeros.
SMd5 MakeCheckValue(const CFastString& text);
bool VerifyCheckValue(const CFastString& text, const SMd5& value);
