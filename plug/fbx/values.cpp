/*
 * Reads the values of a record, either as tokens of a text file or as typed bytes of a binary one.
 * Values stay unparsed in the record, and each getter scans from the first value up to the wanted
 * index. A missing value gives 0 or an empty text, while damaged binary data throws. ReadNumbers
 * instead goes through the whole record once, unpacks arrays and joins the numbers into one list.
 */
#include "plug/fbx/values.h"

#include "core/stream.h"

#include <algorithm>
#include <charconv>
#include <isa-l/igzip_lib.h>
#include <limits>

void ThrowDamagedFbx(const char* reason) { throw CClassicBufferException{ 0, WidenLatin1(reason) }; }

// Cuts the next token off the front of the text. Quoted tokens keep their quotes, so that
// GetTokenText can tell them from bare ones. From 3, "a b" it yields 3, then "a b" with its
// quotes, then false.
bool ReadFbxToken(std::string_view* text, std::string_view* token)
{
    const char *at = text->data(), *const end = at + text->size();
    // A semicolon starts a comment, so the scan jumps to the line break, which the loop then steps
    // over. At the end of the text it must break, or the step would go past the end.
    for (; at != end && (u8(*at) <= ' ' || *at == ',' || *at == ';'); ++at)
        if (*at == ';' && (at = std::find(at, end, '\n')) == end) break;
    if (at == end) return false;
    const char* after = at + 1;
    // Blanks and commas within quotes belong to the token. If the closing quote is missing, the
    // minimum cuts the token at the end of the text.
    if (*at == '"')
        after = std::min(end, std::find(after, end, '"') + 1);
    else
        while (after != end && u8(*after) > ' ' && *after != ',' && *after != ';') ++after;
    *token = { at, after };
    *text = { after, end };
    return true;
}

// Moves `bytes` just past the value, which lets callers walk a record value by value. Arrays are
// not unpacked here; only their bytes are taken.
SFbxBinaryValue ReadFbxValue(SFbxBytes& bytes)
{
    SFbxBinaryValue value;
    value.Kind = bytes.Read<char>();
    if (value.Kind == 'S' || value.Kind == 'R')
        value.Bytes = bytes.Take(bytes.Read<u32>());
    else if (value.Kind >= 'a') {
        value.Count = bytes.Read<u32>();
        // The encoding stands before the size in the file, so the two must stay declared in this
        // order.
        const u32 encoding = bytes.Read<u32>(), size = bytes.Read<u32>();
        if (encoding > 1) ThrowDamagedFbx("An array has an unknown encoding");
        value.IsPacked = encoding == 1;
        value.Bytes = bytes.Take(size);
    } else if (!WithFbxNumberType(value.Kind, [&](auto number) { value.Bytes = bytes.Take(sizeof number); }))
        ThrowDamagedFbx("A value has an unknown kind");
    return value;
}

namespace {

// Casting a real number that does not fit an integer type is undefined, so NaN and numbers out of
// range become 0. The upper limit is the negated minimum, because that power of two is exact as a
// real number, unlike the maximum of s64. For s32, 2147483647.5 becomes 2147483647 and 2147483648
// becomes 0. This works only for signed T.
template <class T, class Number> T Convert(Number number)
{
    if constexpr (std::is_floating_point_v<Number> && std::is_integral_v<T>)
        return number >= Number(std::numeric_limits<T>::min()) && number < -Number(std::numeric_limits<T>::min())
                   ? T(number)
                   : T(0);
    else
        return T(number);
}

template <class Number, class T> void AppendNumbers(std::string_view bytes, bool isBigEndian, std::vector<T>& list)
{
    // Bytes left over at the end that do not make up a whole number are dropped.
    const size_t first = list.size(), count = bytes.size() / sizeof(Number);
    list.resize(first + count);
    for (size_t i = 0; i < count; ++i)
        list[first + i] = Convert<T>(LoadFbx<Number>(bytes.data() + i * sizeof(Number), isBigEndian));
}

// Unpacks an array piece by piece, so that no buffer has to hold all its unpacked bytes.
template <class Use> void Unpack(std::string_view packed, u64 size, Use use)
{
    if (!size) return; // an empty array may come without packed bytes
    inflate_state stream;
    isal_inflate_init(&stream); // no checksums: files with wrong ones are accepted, and adding them up takes time
    stream.next_in = reinterpret_cast<u8*>(const_cast<char*>(packed.data()));
    stream.avail_in = u32(packed.size());
    isal_zlib_header header;
    // Takes the zlib header off first, as the stream is set up for bare deflate data.
    if (isal_read_zlib_header(&stream, &header) != ISAL_DECOMP_OK) ThrowDamagedFbx("An array is damaged");
    // The size is a multiple of 8, so no number of 1, 2, 4 or 8 bytes is split between two pieces.
    // An array of 100000 doubles comes as 12 full pieces and one of 13568 bytes.
    char piece[1 << 16];
    while (size) {
        const u32 wanted = u32(std::min<u64>(size, sizeof piece));
        stream.next_out = reinterpret_cast<u8*>(piece);
        stream.avail_out = wanted;
        while (stream.avail_out) {
            const u32 before = stream.avail_out;
            // A call that yields no bytes means that the packed data ended too early; without this
            // test the loop would not end.
            if (isal_inflate(&stream) != ISAL_DECOMP_OK || stream.avail_out == before)
                ThrowDamagedFbx("An array is damaged");
        }
        use(std::string_view(piece, wanted));
        size -= wanted;
    }
}

// Texts such as "1.#INF" and "-1.#IND", which some programs write for infinite or undefined numbers, become NaN, or 0
// if T is an integer type.
template <class T> T ParseNumber(std::string_view token)
{
    // std::from_chars does not accept a leading plus sign.
    if (token.starts_with('+')) token.remove_prefix(1);
    const char* const end = token.data() + token.size();
    if constexpr (std::is_integral_v<T>) {
        T integer = 0;
        const auto [after, error] = std::from_chars(token.data(), end, integer);
        // The whole token must have been used. Otherwise it is read as a real number, so "1e3"
        // gives 1000, and a number too large for T gives 0.
        if (error == std::errc() && after == end) return integer;
        return Convert<T>(ParseNumber<double>(token));
    } else {
        // Stays 0 if the token is no number or does not fit a double. In "1.#INF" the reading
        // stops at the #, which tells it from a plain 1.
        double real = 0;
        const auto [after, error] = std::from_chars(token.data(), end, real);
        if (error == std::errc() && after != end && *after == '#') real = std::numeric_limits<double>::quiet_NaN();
        return T(real);
    }
}

// FindToken and FindValue find the value at `index` in a record. FindToken returns false if the record has fewer
// values.
bool FindToken(std::string_view values, u32 index, std::string_view* token)
{
    // After the last token, `token` still holds that one, so callers must look at the result
    // before using it.
    while (ReadFbxToken(&values, token))
        if (index-- == 0) return true;
    return false;
}
SFbxBinaryValue FindValue(std::string_view values, bool isBigEndian, u32 index)
{
    // Values have different lengths, so those before the wanted one must be read to find where it
    // starts.
    SFbxBytes bytes{ values, isBigEndian };
    while (!bytes.Left.empty()) {
        const SFbxBinaryValue value = ReadFbxValue(bytes);
        if (index-- == 0) return value;
    }
    return {};
}

std::string_view GetTokenText(std::string_view token)
{
    if (!token.starts_with('"')) return token;
    token.remove_prefix(1);
    // Without a closing quote, find returns npos and substr keeps the rest.
    return token.substr(0, token.find('"'));
}
// Numbers in a binary file have no text, whereas a text file gives their token.
std::string_view GetValueText(const SFbxBinaryValue& value)
{
    return value.Kind == 'S' || value.Kind == 'R' ? value.Bytes : std::string_view();
}

} // namespace

const CFbxRecord* CFbxRecord::Find(std::string_view name) const
{
    const auto found = std::ranges::find(Records, name, &CFbxRecord::Name);
    return found == Records.end() ? nullptr : &*found;
}

// Gives the value as it stands in the file, whatever its kind: with the quotes in a text file, as
// raw bytes in a binary one. Keys can therefore be compared only within one file.
std::string_view CFbxRecord::GetKey(u32 index) const
{
    std::string_view token;
    if (!m_Document->IsText) return FindValue(m_Values, m_Document->m_IsBigEndian, index).Bytes;
    return FindToken(m_Values, index, &token) ? token : std::string_view();
}

std::string_view CFbxRecord::GetText(u32 index) const
{
    if (!m_Document->IsText) return GetValueText(FindValue(m_Values, m_Document->m_IsBigEndian, index));
    std::string_view token;
    return FindToken(m_Values, index, &token) ? GetTokenText(token) : std::string_view();
}

// Adds one entry for each value, empty for binary numbers, so the places match the indices of
// GetText. Calling GetText for each index would scan the record again every time.
std::vector<std::string_view> CFbxRecord::GetTexts() const
{
    std::vector<std::string_view> texts;
    std::string_view values = m_Values, token;
    if (m_Document->IsText)
        while (ReadFbxToken(&values, &token)) texts.push_back(GetTokenText(token));
    else
        for (SFbxBytes bytes{ m_Values, m_Document->m_IsBigEndian }; !bytes.Left.empty();)
            texts.push_back(GetValueText(ReadFbxValue(bytes)));
    return texts;
}

template <class T> static T GetNumber(std::string_view values, bool isText, bool isBigEndian, u32 index)
{
    T number = 0;
    if (isText) {
        std::string_view token;
        if (FindToken(values, index, &token)) number = ParseNumber<T>(token);
        return number;
    }
    const SFbxBinaryValue value = FindValue(values, isBigEndian, index);
    // Keeps out a missing value, which has no kind, and arrays, whose bytes may be packed.
    if (value.Kind && value.Kind < 'a')
        WithFbxNumberType(value.Kind, [&]<class Number>(Number) {
            number = Convert<T>(LoadFbx<Number>(value.Bytes.data(), isBigEndian));
        });
    return number;
}

double CFbxRecord::GetReal(u32 index) const
{
    return GetNumber<double>(m_Values, m_Document->IsText, m_Document->m_IsBigEndian, index);
}

s64 CFbxRecord::GetInteger(u32 index) const
{
    return GetNumber<s64>(m_Values, m_Document->IsText, m_Document->m_IsBigEndian, index);
}

// Numbers written one by one and numbers in arrays end up in the same list, in the order of the
// file.
template <class T> std::vector<T> CFbxRecord::ReadNumbers() const
{
    std::vector<T> list;
    if (m_Document->IsText) {
        std::string_view values = m_Values, token;
        while (ReadFbxToken(&values, &token)) list.push_back(ParseNumber<T>(token));
        return list;
    }
    const bool isBigEndian = m_Document->m_IsBigEndian;
    SFbxBytes bytes{ m_Values, isBigEndian };
    while (!bytes.Left.empty()) {
        const SFbxBinaryValue value = ReadFbxValue(bytes);
        WithFbxNumberType(value.Kind, [&]<class Number>(Number) {
            const auto append = [&](std::string_view piece) { AppendNumbers<Number>(piece, isBigEndian, list); };
            if (!value.IsPacked) return append(value.Bytes);
            u64& room = m_Document->m_RoomForArrays;
            // Counts the larger of the sizes in the file and in memory: 1000 floats read as
            // doubles take 8000 bytes. The room is shared by the whole document and is taken
            // before anything is reserved, so a false count cannot cause a huge allocation.
            // Reading an array again takes room again.
            const u64 size = u64(value.Count) * std::max(sizeof(Number), sizeof(T));
            if (size > room) ThrowDamagedFbx("The arrays are larger than the file can hold");
            room -= size;
            list.reserve(list.size() + value.Count);
            Unpack(value.Bytes, u64(value.Count) * sizeof(Number), append);
        });
    }
    return list;
}
// The template is defined only in this file, so other files can use it just for the types listed
// here.
template std::vector<float> CFbxRecord::ReadNumbers() const;
template std::vector<double> CFbxRecord::ReadNumbers() const;
template std::vector<s32> CFbxRecord::ReadNumbers() const;

// Returns 0 if the header or its version is missing.
s64 CFbxDocument::GetVersion() const
{
    const CFbxRecord* const header = Root.Find("FBXHeaderExtension");
    const CFbxRecord* const version = header ? header->Find("FBXVersion") : nullptr;
    return version ? version->GetInteger(0) : 0;
}

std::string CFbxDocument::DecodeEntities(std::string_view text) const
{
    std::string decoded(text);
    // In binary files such sequences are ordinary text and stay as they are.
    if (!IsText) return decoded;
    constexpr std::pair<const char*, const char*> kEntities[] = { { "&quot;", "\"" },
                                                                  { "&lf;", "\n" },
                                                                  { "&cr;", "\r" } };
    for (const auto& [entity, character] : kEntities) Replace(decoded, entity, character, 0, kReplaceAll);
    return decoded;
}
