#pragma once

#include "plug/fbx/document.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

[[noreturn]] void ThrowDamagedFbx(const char* reason);

// Takes the next value off a text, with its quotes if it has some. Returns false at the end of the text.
bool ReadFbxToken(std::string_view* text, std::string_view* token);

template <class T> T LoadFbx(const char* bytes, bool isBigEndian)
{
    std::array<char, sizeof(T)> room;
    std::copy_n(bytes, sizeof(T), room.begin());
    if (isBigEndian) std::ranges::reverse(room);
    return std::bit_cast<T>(room);
}

// The bytes of a binary file that are still to be read.
struct SFbxBytes {
    std::string_view Left;
    bool IsBigEndian;

    std::string_view Take(u64 size)
    {
        if (size > Left.size()) ThrowDamagedFbx("Unexpected end of data");
        const std::string_view taken = Left.substr(0, size);
        Left.remove_prefix(size);
        return taken;
    }
    template <class T> T Read() { return LoadFbx<T>(Take(sizeof(T)).data(), IsBigEndian); }
};

// A value of a binary file: its kind, and its bytes without length.
struct SFbxBinaryValue {
    char Kind = 0; // a capital letter: one number or text; another letter: an array
    std::string_view Bytes;
    u32 Count = 1;
    bool IsPacked = false;
};
SFbxBinaryValue ReadFbxValue(SFbxBytes& bytes);

// Calls `use` with a 0 of the number type that `kind` stands for. Returns false if `kind` is no type of numbers.
template <class Use> bool WithFbxNumberType(char kind, Use use)
{
    switch (kind | 0x20) {
    case 'b':
    case 'c':
    case 'z':
        return use(s8()), true;
    case 'y':
        return use(s16()), true;
    case 'i':
        return use(s32()), true;
    case 'l':
        return use(s64()), true;
    case 'f':
        return use(float()), true;
    case 'd':
        return use(double()), true;
    }
    return false;
}
