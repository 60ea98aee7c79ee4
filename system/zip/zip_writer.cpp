/*
 * Builds a zip archive in m_Archive through minizip. OpenEntry checks the limits and starts an
 * entry for both ways of adding a file: AddFile gives minizip the plain bytes, AddPacked passes on
 * bytes that Pack has already deflated. Close writes the directory, hands over the bytes and
 * checks the total unpacked size against the budget for an archive of this size. Once it has run,
 * m_Zip is null and no more files can be added.
 */
#include "system/zip/zip_writer.h"

#include "core/log.h"
#include "platform/text.h"
#include "system/packed_date_time.h"
#include "system/zip/zip_budget.h"
#include "system/zip/zip_reader.h"
#include "system/zip/zip_stream.h"

#include <algorithm>

#include <minizip/zip.h>

CZipWriter::CZipWriter()
{
    zlib_filefunc64_def functions = ZipFunctionsOn(m_Archive);
    // minizip copies the function table, so the local one may go, but the copy keeps the address
    // of m_Archive. The writer must therefore stay where it is in memory.
    m_Zip = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &functions);
}

CZipWriter::~CZipWriter()
{
    if (m_Zip) zipClose(m_Zip, nullptr);
}

CFastString ToZipName(const CFastStringInt& path)
{
    CFastString name = ToUtf8(path);
    std::ranges::replace(name, '\\', '/');
    return name;
}

struct CZipWriter::SDate {
    u32 Second = 0, Minute = 0, Hour = 0, Day = 1, Month = 1, Year = 1980; // the earliest date that an archive can hold
};

bool CZipWriter::OpenEntry(const CFastString& name, u64 size, const SDate& date, bool compress, bool isPacked)
{
    m_TotalSize += size;
    // The 65535th entry is still accepted, the next one is not. With the total held to 2 GiB,
    // AddFile can cast an accepted size to u32 without loss.
    if (size > CZipReader::kMaxEntrySize || m_TotalSize > CZipReader::kMaxTotalSize ||
        ++m_EntryCount > CZipReader::kMaxEntries)
        return false;
    constexpr uLong kUtf8Name = 0x800, kMadeByUnix = 3 << 8, kFileForAll = 0100644u << 16;
    const bool isAscii = std::ranges::all_of(name, [](char c) { return u8(c) < 0x80; });
    // `kUtf8Name` marks a name as UTF-8. Plain ASCII names do not need this mark. Names that are not valid UTF-8 must
    // not get it, because other programs could refuse the archive then.
    const bool isMarked = !isAscii && FromHostText(name).has_value();
    zip_fileinfo info{ { date.Second, date.Minute, date.Hour, date.Day, date.Month - 1, date.Year }, 0, 0, 0 };
    // "unzip" garbles marked names, too, unless the entry has `kMadeByUnix`. With `kMadeByUnix`, "unzip" also takes the
    // permissions of the file from the entry, so the permissions must be set.
    if (isMarked) info.external_fa = kFileForAll;
    // The negative window size stands for raw deflate data without a zlib header, which is what
    // zip entries hold. Pack must use the same setting.
    return zipOpenNewFileInZip4(m_Zip, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, compress ? Z_DEFLATED : 0,
                                compress ? Z_DEFAULT_COMPRESSION : 0, isPacked, -MAX_WBITS, DEF_MEM_LEVEL,
                                Z_DEFAULT_STRATEGY, nullptr, 0, isMarked ? kMadeByUnix : 0,
                                isMarked ? kUtf8Name : 0) == ZIP_OK;
}

bool CZipWriter::AddFile(const CFastString& name, std::span<const u8> content, bool compress)
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    const SDate date{ now.Second, now.Minute, now.Hour, now.Day, now.Month, now.Year };
    if (!OpenEntry(name, content.size(), date, compress, false)) return false;
    const bool isWritten = zipWriteInFileInZip(m_Zip, content.data(), u32(content.size())) == ZIP_OK;
    // Closing comes first in this condition, so the entry is ended even if writing failed.
    return zipCloseFileInZip(m_Zip) == ZIP_OK && isWritten;
}

CZipWriter::SPacked CZipWriter::Pack(std::span<const u8> content)
{
    SPacked file{ .Size = u32(content.size()), .Checksum = u32(crc32(0, content.data(), u32(content.size()))) };
    z_stream stream = {};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    // deflateBound gives the largest size that the output can have, so a single call with Z_FINISH
    // completes it. Empty content still gives two bytes.
    file.Bytes.resize(deflateBound(&stream, file.Size));
    stream.next_in = const_cast<u8*>(content.data()); // zlib only reads the content
    stream.avail_in = file.Size;
    stream.next_out = file.Bytes.data();
    stream.avail_out = u32(file.Bytes.size());
    deflate(&stream, Z_FINISH);
    file.Bytes.resize(stream.total_out);
    deflateEnd(&stream);
    return file;
}

bool CZipWriter::AddPacked(const CFastString& name, const SPacked& file)
{
    if (!OpenEntry(name, file.Size, {}, true, true)) return false;
    const bool isWritten = zipWriteInFileInZip(m_Zip, file.Bytes.data(), u32(file.Bytes.size())) == ZIP_OK;
    // minizip has not seen the unpacked content, so it needs the size and checksum from here.
    return zipCloseFileInZipRaw(m_Zip, file.Size, file.Checksum) == ZIP_OK && isWritten;
}

bool CZipWriter::Close(std::vector<u8>* archive)
{
    // Setting m_Zip to null keeps the destructor from closing the archive again.
    const bool isWhole = zipClose(std::exchange(m_Zip, nullptr), nullptr) == ZIP_OK;
    *archive = std::move(m_Archive.Bytes);
    const bool isReadable = GetZipBudget(archive->size()).Take(m_TotalSize);
    if (!isReadable) Log("Archive not written, because it would unpack to far more than its size");
    return isWhole && isReadable;
}
