#pragma once

#include "core/text/text.h"

// CMwMemberValueWriter and CMwMemberValueReader write and read fields of plain records as compact data, for states that
// are sent or kept in great numbers. Only the fields that differ from the former state need to be written.
enum class EMemberValues {
    Tags,  // "<name>value</name>", to be read by people
    Bytes, // in 1, 2 or 4 bytes
    Bits,  // each number in as many bits as the caller asks for
};

class CMwMemberValueWriter {
public:
    static constexpr u32 kGrowing = 0xFFFFFFFF;

    // With a `capacity` in bytes, values that no longer fit fail. `trace` gets the same values as text, in tags and
    // indented.
    explicit CMwMemberValueWriter(EMemberValues mode, u32 capacity = kGrowing, CFastString* trace = nullptr)
        : m_Mode(mode), m_Capacity(capacity), m_Trace(trace)
    {
    }

    // The functions return false once anything has failed.
    bool WriteBool(std::string_view name, bool value);
    bool WriteNat(std::string_view name, u32 value, u32 bits);
    bool WriteInt(std::string_view name, s32 value, u32 bits);
    bool WriteRaw(std::string_view name, u32 pattern, u32 bits); // `pattern`: a real; always 4 bytes in the mode Bytes
    bool WriteString(std::string_view name, std::string_view text, u32 bitsPerChar);
    void BeginTag(std::string_view name);
    void EndTag(std::string_view name);

    std::vector<u8> Finish(); // pads bits to a multiple of 4 bytes, unless there is a capacity

private:
    void WriteText(std::string_view name, std::string_view value);
    void Append(std::string_view bytes);
    bool WriteNumber(u32 value, u32 bits, u32 bytes);
    void WriteBits(u32 value, u32 bits);

    const EMemberValues m_Mode;
    const u32 m_Capacity;
    CFastString* const m_Trace;
    CFastString m_Indent;
    std::vector<u8> m_Bytes;
    u64 m_BitPos = 0;
    bool m_HasFailed = false;
};

class CMwMemberValueReader {
public:
    CMwMemberValueReader(EMemberValues mode, std::span<const u8> data) : m_Mode(mode), m_Data(data) {}

    // The functions return false if the data has ended or the next tag has another name. The value stays as it is then.
    bool ReadBool(std::string_view name, bool* value);
    bool ReadNat(std::string_view name, u32* value, u32 bits);
    bool ReadInt(std::string_view name, s32* value, u32 bits);
    bool ReadRaw(std::string_view name, u32* pattern, u32 bits);
    // Also returns false if the text is not shorter than `maxLength`.
    bool ReadString(std::string_view name, CFastString* text, u32 maxLength, u32 bitsPerChar);
    bool ExpectTag(std::string_view name) { return m_Mode != EMemberValues::Tags || Expect("<", name); }
    bool ExpectEndTag(std::string_view name) { return m_Mode != EMemberValues::Tags || Expect("</", name); }

private:
    bool Expect(std::string_view opening, std::string_view name);
    bool ReadText(std::string_view name, CFastString* value);
    bool ReadNumber(u32* value, u32 bits, u32 bytes);

    const EMemberValues m_Mode;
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
// The functions for each type code: 0 real; 1, 2, 10, 11 u32; 3 u16; 4 u8; 5, 6 s32; 7 s16; 8 s8; 9 bool; 12 text; 13
// vector; 14 vector or, in 32 bits, unit direction; 15 place. In 144 bits, the turn of a place is packed.
extern const SMwMemberValueFuncs kMemberValueFuncs[16];
