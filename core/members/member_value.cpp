/*
 * Turns the fields of plain records into tagged text, whole bytes or packed bits, and back. A
 * caller picks the functions for a field's type from kMemberValueFuncs and passes them a writer or
 * reader, the record and the field's description. The writer and the reader keep the position in
 * the data, so fields must be read in the order, mode and widths in which they were written; the
 * binary forms contain no names that could reveal a mismatch. A failed write is remembered in
 * m_HasFailed, while a failed read is reported at once.
 */
#include "core/members/member_value.h"

#include "core/gm/gm_packed.h"
#include "core/text/format.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// Returns how many bytes a natural or an integer takes in the mode Bytes.
constexpr u32 BytesFor(u32 bits) { return bits > 16 ? 4 : bits > 8 ? 2 : 1; }

// Moves the top bit of the value to bit 31, so that the signed shift back fills the upper bits
// with copies of it. For 4 bits, 0xD becomes 0xD0000000 and then 0xFFFFFFFD, which is -3.
constexpr u32 SignExtended(u32 value, u32 bits)
{
    const u32 unused = 32 - std::min(bits, 32u);
    return u32(s32(value << unused) >> unused);
}

CFastString Tag(std::string_view opening, std::string_view name) { return (CFastString(opening) += name) += '>'; }

} // namespace

// A value that does not fit is left out as a whole. Neither this nor WriteBits lets m_Bytes grow
// beyond m_Capacity, so the subtraction cannot wrap.
void CMwMemberValueWriter::Append(std::string_view bytes)
{
    if (bytes.size() > m_Capacity - m_Bytes.size())
        m_HasFailed = true;
    else
        m_Bytes.insert(m_Bytes.end(), bytes.begin(), bytes.end());
}

void CMwMemberValueWriter::WriteTagged(std::string_view name, std::string_view value)
{
    if (m_Mode != EMemberValueMode::Tags && !m_Trace) return;
    const CFastString text = (Tag("<", name) += value) += Tag("</", name);
    if (m_Trace) ((*m_Trace += m_Indent) += text) += "\r\n";
    if (m_Mode == EMemberValueMode::Tags) Append(text);
}

// Deepens the indentation even without a trace, so each call needs its EndTag, whose pop_back must
// not meet an empty string.
void CMwMemberValueWriter::BeginTag(std::string_view name)
{
    const CFastString tag = Tag("<", name);
    if (m_Trace) ((*m_Trace += m_Indent) += tag) += "\r\n";
    if (m_Mode == EMemberValueMode::Tags) Append(tag);
    m_Indent += '\t';
}

void CMwMemberValueWriter::EndTag(std::string_view name)
{
    const CFastString tag = Tag("</", name);
    m_Indent.pop_back();
    if (m_Trace) ((*m_Trace += m_Indent) += tag) += "\r\n";
    if (m_Mode == EMemberValueMode::Tags) Append(tag);
}

// Stores the lowest bit first and fills each byte from its lowest bit up: 5 in 3 bits and then 1
// in 1 bit give 0b1101. Bits of the value above the width are dropped.
void CMwMemberValueWriter::WriteBits(u32 value, u32 bits)
{
    bits = std::min(bits, 32u);
    const u64 end = m_BitPos + bits;
    if (end > u64(m_Capacity) * 8) {
        m_HasFailed = true;
        // With the position at the end, shorter values that follow fail too instead of filling the
        // gap.
        m_BitPos = u64(m_Capacity) * 8;
        return;
    }
    m_Bytes.resize((end + 7) / 8);
    for (u32 i = 0; i < bits; ++i, ++m_BitPos)
        if (value >> i & 1) m_Bytes[m_BitPos / 8] |= u8(1 << m_BitPos % 8);
}

// In the mode Tags, WriteTagged has already stored the value, so this just reports whether
// something has failed. The mode Bytes takes the first bytes of the value in memory, which are the
// low ones on a little-endian machine.
bool CMwMemberValueWriter::WriteNumber(u32 value, u32 bits, u32 bytes)
{
    if (m_Mode == EMemberValueMode::Bits)
        WriteBits(value, bits);
    else if (m_Mode == EMemberValueMode::Bytes)
        Append({ reinterpret_cast<const char*>(&value), bytes });
    return !m_HasFailed;
}

bool CMwMemberValueWriter::WriteBool(std::string_view name, bool value)
{
    WriteTagged(name, value ? "1" : "0");
    return WriteNumber(value, 1, 1);
}

bool CMwMemberValueWriter::WriteNat(std::string_view name, u32 value, u32 bits)
{
    WriteTagged(name, FormatNatural(value));
    return WriteNumber(value, bits, BytesFor(bits));
}

bool CMwMemberValueWriter::WriteInt(std::string_view name, s32 value, u32 bits)
{
    WriteTagged(name, FormatInteger(value, false));
    return WriteNumber(u32(value), bits, BytesFor(bits));
}

bool CMwMemberValueWriter::WriteRaw(std::string_view name, u32 pattern, u32 bits)
{
    WriteTagged(name, FormatNatural(pattern));
    return WriteNumber(pattern, bits, 4);
}

// The length goes first, in 8 bits or in 4 bytes, because ReadString must know where the text
// ends. In the mode Tags, the closing tag marks the end, and WriteTagged has stored the text
// already.
bool CMwMemberValueWriter::WriteString(std::string_view name, std::string_view text, u32 bitsPerChar)
{
    WriteTagged(name, text);
    if (m_Mode == EMemberValueMode::Bits) {
        if (text.size() > 255) m_HasFailed = true; // the length has 8 bits
        if (m_HasFailed) return false;
        WriteBits(u32(text.size()), 8);
        for (char c : text) WriteBits(u8(c), bitsPerChar);
    } else if (WriteNumber(u32(text.size()), 32, 4) && m_Mode == EMemberValueMode::Bytes)
        Append(text);
    return !m_HasFailed;
}

// Hands over the buffer, so it has to be the last call on a writer. When bits are padded, 5 bytes
// become (5 + 3) / 4 * 4 = 8.
std::vector<u8> CMwMemberValueWriter::Finish()
{
    if (m_Mode == EMemberValueMode::Bits && m_Capacity == kGrowing) m_Bytes.resize((m_Bytes.size() + 3) / 4 * 4);
    return std::move(m_Bytes);
}

bool CMwMemberValueReader::Expect(std::string_view opening, std::string_view name)
{
    const CFastString tag = Tag(opening, name);
    const std::string_view rest(reinterpret_cast<const char*>(m_Data.data()) + m_BitPos / 8,
                                m_Data.size() - m_BitPos / 8);
    if (!rest.starts_with(tag)) return false;
    m_BitPos += tag.size() * 8;
    return true;
}

bool CMwMemberValueReader::ReadTagged(std::string_view name, CFastString* value)
{
    const u64 before = m_BitPos;
    if (!Expect("<", name)) return false;
    const std::string_view all(reinterpret_cast<const char*>(m_Data.data()), m_Data.size());
    const size_t begin = m_BitPos / 8, end = all.find(Tag("</", name), begin);
    if (end == all.npos) {
        // Without a closing tag, the position returns to before the opening one, as if nothing had
        // been read.
        m_BitPos = before;
        return false;
    }
    *value = all.substr(begin, end - begin);
    m_BitPos = end * 8;
    return Expect("</", name);
}

// One loop serves the modes Bytes and Bits, since the low bits come first in both. In the mode
// Bytes, the width is that of the whole bytes: a number of 9 bits was written as 2 bytes, so 16
// bits are read.
bool CMwMemberValueReader::ReadNumber(u32* value, u32 bits, u32 bytes)
{
    bits = m_Mode == EMemberValueMode::Bits ? std::min(bits, 32u) : bytes * 8;
    if (m_BitPos + bits > m_Data.size() * 8) {
        m_BitPos = m_Data.size() * 8;
        return false;
    }
    *value = 0;
    for (u32 i = 0; i < bits; ++i, ++m_BitPos) *value |= u32(m_Data[m_BitPos / 8] >> m_BitPos % 8 & 1) << i;
    return true;
}

bool CMwMemberValueReader::ReadNat(std::string_view name, u32* value, u32 bits)
{
    CFastString text;
    if (m_Mode == EMemberValueMode::Tags) return ReadTagged(name, &text) && ParseNatural(text, value);
    return ReadNumber(value, bits, BytesFor(bits));
}

// The sign sits at the top of the width that was stored. For -2000 in 12 bits, that is bit 11 of
// 0x830 in the mode Bits, but bit 15 of 0xF830 in the mode Bytes.
bool CMwMemberValueReader::ReadInt(std::string_view name, s32* value, u32 bits)
{
    CFastString text;
    if (m_Mode == EMemberValueMode::Tags) return ReadTagged(name, &text) && ParseInteger(text, value);
    u32 number;
    if (!ReadNumber(&number, bits, BytesFor(bits))) return false;
    *value = s32(SignExtended(number, m_Mode == EMemberValueMode::Bits ? bits : BytesFor(bits) * 8));
    return true;
}

// WriteRaw stores 4 bytes in the mode Bytes whatever the width says, whereas ReadNat would take
// fewer for 16 bits or less.
bool CMwMemberValueReader::ReadRaw(std::string_view name, u32* pattern, u32 bits)
{
    return m_Mode == EMemberValueMode::Bytes ? ReadNumber(pattern, 32, 4) : ReadNat(name, pattern, bits);
}

bool CMwMemberValueReader::ReadBool(std::string_view name, bool* value)
{
    u32 number;
    if (!ReadNat(name, &number, 1)) return false;
    *value = number != 0;
    return true;
}

// Collects the text in a local string, so a failure halfway leaves the caller's text alone. The
// length is checked before the characters are read: with maxSizeWithNull 8, at most 7 pass, which
// leaves room for the final 0.
bool CMwMemberValueReader::ReadString(std::string_view name, CFastString* text, u32 maxSizeWithNull, u32 bitsPerChar)
{
    CFastString read;
    u32 length = 0;
    if (m_Mode == EMemberValueMode::Tags) {
        if (!ReadTagged(name, &read) || read.size() >= maxSizeWithNull) return false;
    } else {
        if (!ReadNumber(&length, 8, 4) || length >= maxSizeWithNull) return false;
        for (u32 c; read.size() < length; read += char(c))
            if (!ReadNumber(&c, bitsPerChar, 1)) return false;
    }
    *text = std::move(read);
    return true;
}

namespace {

using CWriter = CMwMemberValueWriter;
using CReader = CMwMemberValueReader;
using SField = SMwMemberValueDesc;

// The functions for all types use this one name, so even in the mode Tags, the order alone tells a
// record's fields apart.
constexpr std::string_view kName = "MemberValue";

template <class T> const T& At(const void* record, const SField& field)
{
    return *reinterpret_cast<const T*>(static_cast<const u8*>(record) + field.Offset);
}
template <class T> T& At(void* record, const SField& field)
{
    return *reinterpret_cast<T*>(static_cast<u8*>(record) + field.Offset);
}

template <class T>
constexpr SMwMemberValueFuncs kWhole = {
    [](const void* a, const void* b, const SField& field) { return At<T>(a, field) != At<T>(b, field); },
    [](CWriter& writer, const void* record, const SField& field) {
        const T value = At<T>(record, field);
        return std::is_signed_v<T> ? writer.WriteInt(kName, s32(value), field.Bits)
                                   : writer.WriteNat(kName, u32(value), field.Bits);
    },
    [](CReader& reader, void* record, const SField& field) {
        std::conditional_t<std::is_signed_v<T>, s32, u32> value;
        bool isRead;
        if constexpr (std::is_signed_v<T>)
            isRead = reader.ReadInt(kName, &value, field.Bits);
        else
            isRead = reader.ReadNat(kName, &value, field.Bits);
        if (isRead) At<T>(record, field) = T(value);
        return isRead;
    },
};

bool ReadReal(CReader& reader, std::string_view name, float* value, u32 bits)
{
    u32 pattern;
    if (!reader.ReadRaw(name, &pattern, bits)) return false;
    *value = std::bit_cast<float>(pattern);
    return true;
}
bool WriteReal(CWriter& writer, std::string_view name, float value, u32 bits)
{
    return writer.WriteRaw(name, std::bit_cast<u32>(value), bits);
}

bool WriteVector(CWriter& writer, const GmVec3& v, u32 bits)
{
    return WriteReal(writer, "x", v.x, bits) & WriteReal(writer, "y", v.y, bits) & WriteReal(writer, "z", v.z, bits);
}
// Stops at the first failure, with the earlier numbers already in the vector; kNested therefore
// passes a local value.
bool ReadVector(CReader& reader, GmVec3* v, u32 bits)
{
    return ReadReal(reader, "x", &v->x, bits) && ReadReal(reader, "y", &v->y, bits) &&
           ReadReal(reader, "z", &v->z, bits);
}

// For values that consist of several numbers. In the mode Tags, the numbers stand between an opening and a closing tag.
template <class T, bool (*WriteParts)(CWriter&, const T&, u32 bits), bool (*ReadParts)(CReader&, T*, u32 bits)>
constexpr SMwMemberValueFuncs kNested = {
    [](const void* a, const void* b, const SField& field) { return !At<T>(a, field).IsNearlyEqual(At<T>(b, field)); },
    [](CWriter& writer, const void* record, const SField& field) {
        writer.BeginTag(kName);
        const bool isWritten = WriteParts(writer, At<T>(record, field), field.Bits);
        writer.EndTag(kName);
        return isWritten;
    },
    [](CReader& reader, void* record, const SField& field) {
        T value;
        if (!reader.ExpectTag(kName) || !ReadParts(reader, &value, field.Bits) || !reader.ExpectEndTag(kName))
            return false;
        At<T>(record, field) = value;
        return true;
    },
};

// The field's width covers the three numbers together: 96 bits give each real 32.
bool WriteThirds(CWriter& writer, const GmVec3& v, u32 bits) { return WriteVector(writer, v, bits / 3); }
bool ReadThirds(CReader& reader, GmVec3* v, u32 bits) { return ReadVector(reader, v, bits / 3); }

// A width of 32 selects one packed number, which loses some precision; other widths lead to three
// full reals. ReadDirection decides by the same width, so both sides need the same description.
bool WriteDirection(CWriter& writer, const GmVec3& v, u32 bits)
{
    return bits == 32 ? writer.WriteNat("v", std::bit_cast<u32>(EncodeDirection16(v)), 32) : WriteVector(writer, v, 32);
}
bool ReadDirection(CReader& reader, GmVec3* v, u32 bits)
{
    if (bits != 32) return ReadVector(reader, v, 32);
    u32 packed;
    if (!reader.ReadNat("v", &packed, 32)) return false;
    *v = DecodeDirection16(std::bit_cast<GmPacked<4>>(packed));
    return true;
}

// Three reals of 32 bits for the translation, then 16 + 32 bits for the packed rotation: 96 + 48 =
// 144.
constexpr u32 kPackedPlace = 144;
constexpr const char* kRotation[] = { "00", "01", "02", "10", "11", "12", "20", "21", "22" };

// The unpacked form walks from RotL1C1 through nine floats in a row, so these members of GmIso4
// must stay adjacent and in the order of kRotation. The result of the last write is enough, since
// m_HasFailed is never reset.
bool WritePlace(CWriter& writer, const GmIso4& place, u32 bits)
{
    bool isWritten = WriteVector(writer, place.Transl, 32);
    if (bits != kPackedPlace) {
        const float* rotation = &place.RotL1C1;
        for (const char* name : kRotation) isWritten = WriteReal(writer, name, *rotation++, 32);
        return isWritten;
    }
    const GmPacked<6> turn = EncodeRotation16(GmQuat().SetFromMat3(place));
    // The copy below fills just the two low bytes of the angle, so the others must start at 0.
    u32 angle = 0, axis;
    std::memcpy(&angle, turn.data(), 2);
    std::memcpy(&axis, turn.data() + 2, 4);
    writer.WriteNat("a", angle, 16);
    return writer.WriteNat("q", axis, 32);
}

bool ReadPlace(CReader& reader, GmIso4* place, u32 bits)
{
    if (!ReadVector(reader, &place->Transl, 32)) return false;
    if (bits != kPackedPlace) {
        float* rotation = &place->RotL1C1;
        return std::ranges::all_of(kRotation, [&](const char* name) { return ReadReal(reader, name, rotation++, 32); });
    }
    u32 angle, axis;
    if (!reader.ReadNat("a", &angle, 16) || !reader.ReadNat("q", &axis, 32)) return false;
    GmPacked<6> turn;
    std::memcpy(turn.data(), &angle, 2);
    std::memcpy(turn.data() + 2, &axis, 4);
    place->SetFromQuat(DecodeRotation16(turn));
    return true;
}

// Compares exactly, so a NaN counts as different even from itself. Reading goes straight into the
// record, because ReadReal assigns nothing unless it succeeds.
constexpr SMwMemberValueFuncs kReal = {
    [](const void* a, const void* b, const SField& field) { return !(At<float>(a, field) == At<float>(b, field)); },
    [](CWriter& writer, const void* record, const SField& field) {
        return WriteReal(writer, kName, At<float>(record, field), field.Bits);
    },
    [](CReader& reader, void* record, const SField& field) {
        return ReadReal(reader, kName, &At<float>(record, field), field.Bits);
    },
};
constexpr SMwMemberValueFuncs kBool = {
    kWhole<bool>.Differs,
    [](CWriter& writer, const void* record, const SField& field) {
        return writer.WriteBool(kName, At<bool>(record, field));
    },
    [](CReader& reader, void* record, const SField& field) { return reader.ReadBool(kName, &At<bool>(record, field)); },
};
constexpr SMwMemberValueFuncs kText = {
    [](const void* a, const void* b, const SField& field) {
        return std::strncmp(&At<char>(a, field), &At<char>(b, field), field.MaxLength) != 0;
    },
    [](CWriter& writer, const void* record, const SField& field) {
        const char* text = &At<char>(record, field);
        return writer.WriteString(kName, { text, strnlen(text, field.MaxLength) }, field.Bits);
    },
    [](CReader& reader, void* record, const SField& field) {
        CFastString text;
        if (!reader.ReadString(kName, &text, field.MaxLength, field.Bits)) return false;
        // ReadString let through fewer than MaxLength characters, so the text fits together with
        // its 0.
        std::memcpy(&At<char>(record, field), text.c_str(), text.size() + 1);
        return true;
    },
};

} // namespace

// Entries that look the same must stay, because the position is the type's code. Without one of
// the two kWhole<s32>, code 7 would pick the functions for s8.
const SMwMemberValueFuncs kMemberValueFuncs[16] = {
    kReal,
    kWhole<u32>,
    kWhole<u32>,
    kWhole<u16>,
    kWhole<u8>,
    kWhole<s32>,
    kWhole<s32>,
    kWhole<s16>,
    kWhole<s8>,
    kBool,
    kWhole<u32>,
    kWhole<u32>,
    kText,
    kNested<GmVec3, WriteThirds, ReadThirds>,
    kNested<GmVec3, WriteDirection, ReadDirection>,
    kNested<GmIso4, WritePlace, ReadPlace>,
};
