/*
 * Turns the bytes of an FBX file into a tree of records. The constructor picks one of two parsers
 * by the mark at the start of the file, and the parser fills Root.Records, calling itself for the
 * entries inside a record. Names and values become views into the file, cut out but not decoded.
 * Damage that a parser finds ends the reading with ThrowDamagedFbx.
 */
#include "plug/fbx/document.h"

#include "plug/fbx/values.h"

#include <algorithm>
#include <array>

constexpr std::string_view kBinaryMark = "Kaydara FBX Binary";
constexpr u32 kHeaderSize = 27; // in bytes: from the beginning of kBinaryMark to the end of the version
// Both parsers call themselves once a level, so this keeps deep nesting from using up the stack.
constexpr u32 kMaxDepth = 128;

class CFbxBinaryParser {
public:
    // Reads the version from the last four bytes of the header without checking the size, so the
    // caller has to make sure of kHeaderSize bytes. m_IsBigEndian must be declared before
    // m_IsWide, whose initializer uses it.
    CFbxBinaryParser(const CFbxDocument& document, std::string_view file)
        : m_Document(document), m_File(file), m_IsBigEndian(document.m_IsBigEndian),
          m_IsWide(LoadFbx<u32>(file.data() + kHeaderSize - 4, m_IsBigEndian) >= 7500)
    {
    }

    // Reads the records from `at` to `end`. A record of zeros ends the list earlier.
    void ReadRecords(u64 at, u64 end, std::vector<CFbxRecord>& records, u32 depth = 0)
    {
        if (depth > kMaxDepth) ThrowDamagedFbx("Too many levels");
        while (at < end) {
            SFbxBytes head{ m_File.substr(at, end - at), m_IsBigEndian };
            const u64 next = ReadOffset(head), valueCount = ReadOffset(head), valueSize = ReadOffset(head);
            if (next == 0) return;
            // Offsets count from the start of the file. As `next` has to lie after `at`, each turn
            // advances, and no record can leave the list of its parent.
            if (next <= at || next > end || valueCount > valueSize) ThrowDamagedFbx("A record reaches beyond its list");
            CFbxRecord& record = records.emplace_back();
            record.m_Document = &m_Document;
            record.Name = head.Take(head.Read<u8>());
            record.m_Values = head.Take(valueSize);
            // The rest of `head` ends at `end`, which gives the position behind the values: with
            // at = 27, end = 1000 and 28 bytes taken, 945 are left and `inner` is 55. Nested
            // records fill the bytes from there to `next`.
            const u64 inner = end - head.Left.size();
            if (inner < next) ReadRecords(inner, next, record.Records, depth + 1);
            at = next;
        }
    }

private:
    u64 ReadOffset(SFbxBytes& head) const { return m_IsWide ? head.Read<u64>() : head.Read<u32>(); }

    const CFbxDocument& m_Document;
    const std::string_view m_File;
    const bool m_IsBigEndian, m_IsWide;
};

class CFbxTextParser {
public:
    CFbxTextParser(const CFbxDocument& document, std::string_view file)
        : m_Document(document), m_At(file.data()), m_End(file.data() + file.size())
    {
    }

    void ReadRecords(std::vector<CFbxRecord>& records, u32 depth = 0)
    {
        if (depth > kMaxDepth) ThrowDamagedFbx("Too many levels");
        for (;;) {
            SkipBlanks();
            // The text may end only outside all braces. Inside them PeekName finds nothing and the
            // error below follows, as it does for a closing brace at depth 0.
            if (m_At == m_End && depth == 0) return;
            if (m_At != m_End && *m_At == '}' && depth != 0) {
                ++m_At;
                return;
            }
            const std::string_view name = PeekName();
            if (name.empty()) ThrowDamagedFbx(m_At == m_End ? "Unexpected end of text" : "A name is missing");
            CFbxRecord& record = records.emplace_back();
            record.m_Document = &m_Document;
            record.Name = name;
            m_At = std::min(m_End, std::find(name.data() + name.size(), m_End, ':') + 1);
            record.m_Values = ReadValues();
            if (m_At == m_End || *m_At != '{') continue;
            ++m_At;
            if (record.m_Values.starts_with('*') && ReadArray(record)) continue;
            ReadRecords(record.Records, depth + 1);
        }
    }

private:
    static bool IsBlank(char c) { return u8(c) <= ' '; }

    void SkipLine() { m_At = std::find(m_At, m_End, '\n'); }
    void SkipBlanks()
    {
        for (; m_At != m_End && (IsBlank(*m_At) || *m_At == ';'); ++m_At)
            if (*m_At == ';' && (SkipLine(), m_At == m_End)) return;
    }

    // Returns the word at m_At if a colon follows the word, else nothing.
    std::string_view PeekName() const
    {
        const char* end = m_At;
        while (end != m_End && !IsBlank(*end) && !std::strchr(":,;\"{}", *end)) ++end;
        const char* colon = end;
        while (colon != m_End && (*colon == ' ' || *colon == '\t')) ++colon;
        return colon != m_End && *colon == ':' ? std::string_view(m_At, end) : std::string_view();
    }

    // Reads the values of a record. They may fill several lines, and end at a brace or before a line that begins with a
    // name.
    std::string_view ReadValues()
    {
        static constexpr auto kStops = [] {
            std::array<bool, 256> stops{};
            for (char c : { '\n', '"', ';', '{', '}' }) stops[u8(c)] = true;
            return stops;
        }();
        while (m_At != m_End && (*m_At == ' ' || *m_At == '\t')) ++m_At;
        const char* const start = m_At;
        for (;; ++m_At) {
            while (m_At != m_End && !kStops[u8(*m_At)]) ++m_At;
            if (m_At == m_End || *m_At == '{' || *m_At == '}') break;
            if (*m_At == '"') {
                m_At = std::find(m_At + 1, m_End, '"');
                if (m_At == m_End) ThrowDamagedFbx("A text has no end");
                continue;
            }
            const char* const end = m_At;
            // A line break or comment ends the values only if a brace, a name or the end of the
            // text follows. With "1,2,\n 3\n Q: 4" reading goes on at 3, stops before Q and
            // returns "1,2,\n 3".
            SkipBlanks();
            if (m_At == m_End || *m_At == '{' || *m_At == '}' || !PeekName().empty()) return { start, end };
            // Makes up for the step of the loop, so that the character here is examined too; it
            // may be a quote.
            --m_At;
        }
        return { start, m_At };
    }

    // Reads an array such as "*3 { a: 1,2,3 }" as the values of the record. Returns false if the braces hold no array.
    bool ReadArray(CFbxRecord& record)
    {
        SkipBlanks();
        const char* end = std::find(m_At, m_End, '}');
        const char* const colon = std::find(m_At, end, ':');
        // If the brace found lies in a comment, the search goes on behind that line: in "a: 1,2 ;
        // }\n 3 }" the second brace counts.
        for (const char* at = colon; (at = std::find(at, end, ';')) != end;) { // comments may hold braces
            at = std::find(at, m_End, '\n');
            if (at > end) end = std::find(at, m_End, '}');
        }
        if (end == m_End || colon == end) return false;
        record.m_Values = { colon + 1, end };
        m_At = end + 1;
        return true;
    }

    const CFbxDocument& m_Document;
    const char* m_At;
    const char* const m_End;
};

bool CFbxDocument::HasFbxMark(std::string_view file)
{
    return file.starts_with(kBinaryMark) || file.starts_with("; FBX");
}

CFbxDocument::CFbxDocument(std::string_view file) : m_RoomForArrays((64 << 20) + u64(64) * file.size())
{
    if (file.starts_with(kBinaryMark)) {
        // The next line and the constructor of the parser read the header unchecked, so this comes
        // first. The byte order must be set before the parser copies it.
        if (file.size() < kHeaderSize) ThrowDamagedFbx("Unexpected end of data");
        m_IsBigEndian = file[kHeaderSize - 5] == 1;
        CFbxBinaryParser(*this, file).ReadRecords(kHeaderSize, file.size(), Root.Records);
    } else {
        IsText = true;
        CFbxTextParser(*this, file).ReadRecords(Root.Records);
    }
}
