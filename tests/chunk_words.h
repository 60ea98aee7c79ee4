#pragma once

#include "core/members/member_path.h"

#include <gtest/gtest.h>

#include <bit>
#include <sstream>

// For tests of old chunks: builds a chunk from plain numbers, and checks the members that were read from it.

// `kNone` stands for no object or no name. `kSkip` comes after the id of a chunk that may be skipped, and `kEnd` after
// the last chunk.
inline constexpr u32 kNone = 0xFFFFFFFF, kSkip = 0x534B4950, kEnd = 0xFACADE01;

struct SWord {
    SWord(int value) : Bits(u32(value)) {}
    SWord(u32 value) : Bits(value) {}
    SWord(float value) : Bits(std::bit_cast<u32>(value)) {}
    SWord(u16 value) : Bits(value), Size(2) {}
    SWord(u8 value) : Bits(value), Size(1) {}

    u32 Bits, Size = 4;
};

// Returns the bytes of a stored object with a single chunk, whose content is `words`.
inline std::vector<u8> MakeStoredObject(u32 chunkId, std::vector<SWord> words)
{
    words.insert(words.begin(), chunkId);
    words.push_back(kEnd);
    std::vector<u8> bytes;
    for (const SWord& word : words)
        for (u32 i = 0; i < word.Size; ++i) bytes.push_back(u8(word.Bits >> 8 * i));
    return bytes;
}

// Checks the members in a text such as "Radius=4 Color.r=0.5 IsOrtho=1". Switches and enumerations count as numbers.
inline void ExpectMembers(CMwNod& nod, const char* members)
{
    std::istringstream text(members);
    std::string name;
    for (double expected; std::getline(text >> std::ws, name, '=') >> expected;) {
        SMwMemberPath path;
        SMwParamValue value;
        ASSERT_EQ(path.SetFromText(nod, name), 0) << name;
        ASSERT_EQ(nod.ParamGetByPath(path, &value), kParamDone) << name;
        const EMwParam type = path.GetTargetInfo().Type;
        if (type == EMwParam::Real)
            EXPECT_FLOAT_EQ(*static_cast<const float*>(value.Ptr), float(expected)) << name;
        else if (type == EMwParam::Bool)
            EXPECT_EQ(*static_cast<const bool*>(value.Ptr), expected) << name;
        else
            EXPECT_EQ(*static_cast<const u32*>(value.Ptr), expected) << name;
    }
    EXPECT_TRUE(text.eof()) << members;
}
