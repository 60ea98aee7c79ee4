#pragma once

#include "core/text/text.h"

// The forms in which CMwMemberValueWriter and CMwMemberValueReader write and read the fields of plain records.
enum class EMemberValueMode {
    Tags,  // "<name>value</name>", to be read by people
    Bytes, // binary, each number in 1, 2 or 4 bytes
    Bits,  // binary, each number or character in as many bits as the caller says
};

class CMwMemberValueWriter {
public:
    static constexpr u32 kGrowing = 0xFFFFFFFF;

    // With a `capacity` in bytes, values that no longer fit fail. `trace` gets the same values as text, in tags and
    // indented.
    explicit CMwMemberValueWriter(EMemberValueMode mode, u32 capacity = kGrowing, CFastString* trace = nullptr)
        : m_Mode(mode), m_Capacity(capacity), m_Trace(trace)
    {
    }

    // The functions return false once anything has failed.
    bool WriteBool(std::string_view name, bool value);
    bool WriteNat(std::string_view name, u32 value, u32 bits);
    bool WriteInt(std::string_view name, s32 value, u32 bits);
    // Writes the real whose bits are `pattern`. In the mode Bytes, the real always takes 4 bytes.
    bool WriteRaw(std::string_view name, u32 pattern, u32 bits);
    bool WriteString(std::string_view name, std::string_view text, u32 bitsPerChar);
    void BeginTag(std::string_view name);
    void EndTag(std::string_view name);

    // Returns what was written; bits are padded to a multiple of 4 bytes, unless there is a capacity.
    std::vector<u8> Finish();

private:
    void WriteTagged(std::string_view name, std::string_view value);
    void Append(std::string_view bytes);
    bool WriteNumber(u32 value, u32 bits, u32 bytes);
    void WriteBits(u32 value, u32 bits);

    const EMemberValueMode m_Mode;
    const u32 m_Capacity;
    CFastString* const m_Trace;
    CFastString m_Indent;
    std::vector<u8> m_Bytes;
    u64 m_BitPos = 0;
    bool m_HasFailed = false;
};

class CMwMemberValueReader {
public:
    CMwMemberValueReader(EMemberValueMode mode, std::span<const u8> data) : m_Mode(mode), m_Data(data) {}

    // The functions return false if they cannot read the value. If the data has ended or the next tag has another name,
    // the argument for the value stays as it is.
    bool ReadBool(std::string_view name, bool* value);
    bool ReadNat(std::string_view name, u32* value, u32 bits);
    bool ReadInt(std::string_view name, s32* value, u32 bits);
    bool ReadRaw(std::string_view name, u32* pattern, u32 bits);
    // Also returns false if the text, with a character 0 at its end, would be longer than `maxSizeWithNull`.
    bool ReadString(std::string_view name, CFastString* text, u32 maxSizeWithNull, u32 bitsPerChar);
    bool ExpectTag(std::string_view name) { return m_Mode != EMemberValueMode::Tags || Expect("<", name); }
    bool ExpectEndTag(std::string_view name) { return m_Mode != EMemberValueMode::Tags || Expect("</", name); }

private:
    bool Expect(std::string_view opening, std::string_view name);
    bool ReadTagged(std::string_view name, CFastString* value);
    bool ReadNumber(u32* value, u32 bits, u32 bytes);

    const EMemberValueMode m_Mode;
    const std::span<const u8> m_Data;
    u64 m_BitPos = 0;
};

// One field: where it lies in a record, and how much of it is written.
struct SMwMemberValueDesc {
    u32 Offset;
    u8 Bits;           // for texts: the bits of each character
    u32 MaxLength = 0; // for texts: includes the character 0 at their end
};

struct SMwMemberValueFuncs {
    bool (*Differs)(const void* a, const void* b, const SMwMemberValueDesc& field);
    bool (*Write)(CMwMemberValueWriter& writer, const void* record, const SMwMemberValueDesc& field);
    bool (*Read)(CMwMemberValueReader& reader, void* record, const SMwMemberValueDesc& field);
};
// The functions for values of each type. The index is the type's code: 0 is a real; 1, 2, 10 and 11 are u32; 3 is u16;
// 4 is u8; 5 and 6 are s32; 7 is s16; 8 is s8; 9 is bool; 12 is a text; 13 is a vector; 14 is a vector, or a unit
// direction if it has 32 bits; 15 is a place, whose rotation is packed if it has 144 bits.
extern const SMwMemberValueFuncs kMemberValueFuncs[16];
