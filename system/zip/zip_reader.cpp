/*
 * Opens an archive from a stream, lists its usable entries and unpacks them on request. Open reads
 * the directory once. It refuses the whole archive if an entry leads outside or the sizes pass a
 * limit, and leaves out entries whose names cannot be used. Unpack and UnpackStart then return to
 * an entry by its stored position in the directory. They share m_Zip, which has one current entry
 * at a time, so each selects its entry first and closes it before it returns.
 */
#include "system/zip/zip_reader.h"

#include "core/compress.h"
#include "core/log.h"
#include "platform/files.h"
#include "platform/text.h"
#include "system/paths.h"
#include "system/zip/zip_budget.h"
#include "system/zip/zip_stream.h"

#include <algorithm>

#include <isa-l/igzip_lib.h>
#include <minizip/unzip.h>

// Returns whether Windows takes `name` for a device, such as COM1, whatever its extension is.
static bool IsDeviceName(std::u16string_view name)
{
    // Cut at the first point, not the last, so "com1.tar.gz" is tested as "com1".
    name = name.substr(0, name.find(u'.'));
    if (name.size() == 4 && name[3] >= u'1' && name[3] <= u'9')
        return EqualsNoCase(name.substr(0, 3), u"COM") || EqualsNoCase(name.substr(0, 3), u"LPT");
    return EqualsNoCase(name, u"CON") || EqualsNoCase(name, u"PRN") || EqualsNoCase(name, u"AUX") ||
           EqualsNoCase(name, u"NUL");
}

// Has three results: nothing if the name leads out of the folder, which refuses the archive; an
// empty path if the entry is to be left out; otherwise the path with '\\' between its parts.
std::optional<CFastStringInt> ZipEntryPath(std::u16string_view name)
{
    if (name.find_first_of(u"/\\") == 0 || name.find(u':') != name.npos) return {};
    CFastStringInt path;
    bool isUsable = HasOnlyLegalChars(name);
    // The loop goes on after an unusable part, because a ".." further on must still refuse the
    // archive. With <=, a name that ends with a separator gets an empty last part.
    for (size_t start = 0, end; start <= name.size(); start = end + 1) {
        end = std::min(name.find_first_of(u"/\\", start), name.size());
        const std::u16string_view component = name.substr(start, end - start);
        if (component == u"..") return {};
        const bool isName = IsSingleName(component);
        if (isName) path.append(path.empty() ? u"" : u"\\").append(component);
        // A part that is no name is dropped from the middle of a path, but at the end it leaves
        // the entry without a file name.
        if (IsDeviceName(component) || (!isName && end == name.size())) isUsable = false;
    }
    return isUsable && PathSanitize(path, kPathSeparators) == path ? path : u"";
}

// Decodes a name as UTF-8, or as Latin-1 if the bytes are not valid UTF-8, because older tools write names in a code
// page of their own.
static CFastStringInt DecodeName(const CFastString& bytes)
{
    const CFastStringInt name = FromUtf8(bytes);
    // Invalid bytes do not survive the way to UTF-16 and back. A lone byte E9 comes back
    // different, and is then read as Latin-1.
    return ToUtf8(name) == bytes ? name : WidenLatin1(bytes);
}

// Returns whether the stream is an archive without files. Such an archive is only the record that ends a directory.
// minizip does not find this record at the start of a stream.
static bool IsEmptyArchive(CClassicBuffer& stream)
{
    // The record that ends a directory takes 22 bytes if it has no comment.
    CFastString bytes(22, '\0');
    stream.SetPosition(0);
    return stream.GetSize() == bytes.size() && stream.ReadAll(bytes.data(), u32(bytes.size())) &&
           bytes.starts_with("PK\5\6");
}

std::shared_ptr<CZipReader> CZipReader::Open(std::unique_ptr<CClassicBuffer> stream)
{
    const std::shared_ptr<CZipReader> reader(new CZipReader);
    reader->m_Stream = std::move(stream);
    const CFastString fault = IsEmptyArchive(*reader->m_Stream) ? "" : reader->ReadDirectory();
    if (fault.empty()) return reader;
    // The stream already belongs to the reader, which still lives here, so its name can be used
    // for the log.
    const CFastStringInt* const name = reader->m_Stream->GetFileName();
    Log("Archive refused, " + fault + (name ? " : " + HostPath(*name) : ""));
    return nullptr;
}

CZipReader::~CZipReader()
{
    // m_Zip is null for an empty archive. It is closed here, before the members are destroyed,
    // while the stream that it reads still exists.
    if (m_Zip) unzClose(m_Zip);
}

CFastString CZipReader::ReadDirectory()
{
    zlib_filefunc64_def functions = ZipFunctionsOn(*m_Stream);
    m_Zip = unzOpen2_64("", &functions);
    unz_global_info64 archive;
    if (!m_Zip || unzGetGlobalInfo64(m_Zip, &archive) != UNZ_OK) return "it is damaged";
    if (archive.number_entry > kMaxEntries) return "it has too many entries";

    // A budget that is found for the stream is used instead of a new one. OpenEntry gives its
    // buffers a part of m_Budget.
    m_Budget = CBudgetedBuffer::Find(*m_Stream);
    if (!m_Budget) m_Budget = std::make_shared<CFileBudget>(GetZipBudget(m_Stream->GetSize()));
    u64 total = 0;
    // A name in an archive has a length of 16 bits, at most 65535 bytes, so every name fits.
    CFastString name(0x10000, '\0');
    for (u64 i = 0; i < archive.number_entry; ++i) {
        unz_file_info64 info;
        unz64_file_pos position;
        if ((i == 0 ? unzGoToFirstFile(m_Zip) : unzGoToNextFile(m_Zip)) != UNZ_OK ||
            unzGetCurrentFileInfo64(m_Zip, &info, name.data(), name.size(), nullptr, 0, nullptr, 0) != UNZ_OK ||
            unzGetFilePos64(m_Zip, &position) != UNZ_OK)
            return "it is damaged";
        const std::optional<CFastStringInt> path = ZipEntryPath(DecodeName(name.substr(0, info.size_filename)));
        if (!path) return "an entry leads out of its folder";
        // Entries that are left out count, too. The size is also tested alone, because a huge one
        // could wrap the sum around to a small number.
        total += info.uncompressed_size;
        if (info.uncompressed_size > kMaxEntrySize || total > kMaxTotalSize) return "its content is too large";
        if (!path->empty())
            m_Entries.push_back(
                { *path, u32(info.uncompressed_size), position.pos_in_zip_directory, position.num_of_file });
    }
    if (!m_Budget->Take(total)) return "it unpacks to far more than its size";
    // The sort is stable, so of paths that differ only in case, the one that comes first in the
    // directory stays: "A.dds" before "a.DDS" keeps "A.dds".
    std::ranges::stable_sort(m_Entries,
                             [](const SEntry& a, const SEntry& b) { return CompareNoCase(a.Path, b.Path) < 0; });
    const auto twice =
        std::ranges::unique(m_Entries, [](const SEntry& a, const SEntry& b) { return EqualsNoCase(a.Path, b.Path); });
    m_Entries.erase(twice.begin(), twice.end());
    return {};
}

// Reads the bytes of an entry as they are packed. ISA-L unpacks them, because it takes half the time of minizip, and
// the game stands still while the skin of a player who joins is unpacked.
std::optional<std::vector<u8>> CZipReader::Unpack(const SEntry& entry)
{
    constexpr int kIsRaw = 1;
    constexpr u32 kMostGrowth = 1032; // no packed byte can stand for more bytes
    const unz64_file_pos position = { entry.DirectoryRecordOffset, entry.DirectoryRecordIndex };
    unz_file_info64 info;
    int method = 0, level = 0;
    // These sizes come from the archive, so they are tested before any memory is taken for them.
    // With 100 packed bytes, an entry may claim at most 103200.
    if (unzGoToFilePos64(m_Zip, &position) != UNZ_OK ||
        unzGetCurrentFileInfo64(m_Zip, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK ||
        info.compressed_size > m_Stream->GetSize() || entry.Size > info.compressed_size * kMostGrowth ||
        unzOpenCurrentFile2(m_Zip, &method, &level, kIsRaw) != UNZ_OK)
        return {};
    std::vector<u8> bytes(info.compressed_size);
    const bool isWhole = unzReadCurrentFile(m_Zip, bytes.data(), u32(bytes.size())) == int(bytes.size());
    unzCloseCurrentFile(m_Zip);
    if (method == Z_DEFLATED) {
        // The packed bytes move to `packed`, and `bytes` becomes the output with the size that the
        // directory gives. Entries with any other method keep their raw bytes and must pass the
        // same tests below.
        const std::vector<u8> packed = std::exchange(bytes, std::vector<u8>(entry.Size));
        inflate_state state;
        isal_inflate_init(&state);
        state.next_in = const_cast<u8*>(packed.data());
        state.avail_in = u32(packed.size());
        state.next_out = bytes.data();
        state.avail_out = entry.Size;
        // Room left in the output means that the entry is shorter than the directory says.
        if (isal_inflate(&state) != ISAL_DECOMP_OK || state.avail_out != 0) return {};
    }
    // minizip does not test the CRC of an entry that is read raw, so it is compared here.
    if (!isWhole || bytes.size() != entry.Size || ComputeCrc32(bytes) != info.crc) return {};
    return bytes;
}

// Lets minizip unpack only as far as needed, which is cheaper than Unpack for a look at the start.
// The CRC is not compared. The result is shorter than `size` for a small entry and empty after an
// error.
std::vector<u8> CZipReader::UnpackStart(const SEntry& entry, u32 size)
{
    const unz64_file_pos position = { entry.DirectoryRecordOffset, entry.DirectoryRecordIndex };
    if (unzGoToFilePos64(m_Zip, &position) != UNZ_OK || unzOpenCurrentFile(m_Zip) != UNZ_OK) return {};
    std::vector<u8> bytes(std::min(size, entry.Size));
    // A negative count is an error code of minizip and becomes 0.
    bytes.resize(size_t(std::max(unzReadCurrentFile(m_Zip, bytes.data(), u32(bytes.size())), 0)));
    unzCloseCurrentFile(m_Zip);
    return bytes;
}

std::unique_ptr<CClassicBuffer> CZipReader::OpenEntry(const SEntry& entry)
{
    std::optional<std::vector<u8>> bytes = Unpack(entry);
    if (!bytes) return nullptr;
    // The buffer owns the unpacked bytes, so later reads of other entries do not disturb it.
    return std::make_unique<CBudgetedBuffer>(std::move(*bytes), CFileBudget::MakePart(m_Budget));
}
