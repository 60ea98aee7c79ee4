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
// From the stream's position on, at most that many bytes. False, and no digest, when it cannot be read.
bool Md5OfStream(CClassicBuffer& stream, SMd5* digest, u32 count = 0xFFFFFFFF);
bool Sha256OfStream(CClassicBuffer& stream, SSha256* digest, u32 count = 0xFFFFFFFF);

SMd5 HmacMd5(std::span<const u8, 16> key, std::string_view data);
SSha256 HmacSha256(std::span<const u8, 32> key, std::string_view data);

void RandomBytes(std::span<u8> bytes); // nobody can tell them beforehand

// Tells later whether somebody knows the text, without keeping it. The same text gives another value each time;
// zeros stand for no text.
SMd5 MakeCheckValue(const CFastString& text);
bool VerifyCheckValue(const CFastString& text, const SMd5& value);
