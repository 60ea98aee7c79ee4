#include "system/zip/zip_writer.h"

#include "platform/text.h"
#include "system/packed_date_time.h"
#include "system/zip/zip_stream.h"

#include <algorithm>

#include <minizip/zip.h>

CZipWriter::CZipWriter()
{
    zlib_filefunc64_def functions = ZipFunctionsOn(m_Archive);
    m_Zip = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &functions);
}

CZipWriter::~CZipWriter()
{
    if (m_Zip) zipClose(m_Zip, nullptr);
}

bool CZipWriter::AddFile(const CFastString& name, std::span<const u8> content, bool compress)
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    const zip_fileinfo info{ { now.Second, now.Minute, now.Hour, now.Day, now.Month - 1u, now.Year }, 0, 0, 0 };
    constexpr uLong kUtf8Name = 0x800;
    const bool isAscii = std::ranges::all_of(name, [](char c) { return u8(c) < 0x80; });
    const bool isUtf8 = FromHostText(name).has_value(); // with the mark on any other name no program opens the archive
    if (zipOpenNewFileInZip4(m_Zip, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, compress ? Z_DEFLATED : 0,
                             compress ? Z_DEFAULT_COMPRESSION : 0, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY,
                             nullptr, 0, 0, isUtf8 && !isAscii ? kUtf8Name : 0) != ZIP_OK)
        return false;
    const bool isWritten = zipWriteInFileInZip(m_Zip, content.data(), u32(content.size())) == ZIP_OK;
    return zipCloseFileInZip(m_Zip) == ZIP_OK && isWritten;
}

bool CZipWriter::Close(std::vector<u8>* archive)
{
    const bool isWhole = zipClose(std::exchange(m_Zip, nullptr), nullptr) == ZIP_OK;
    *archive = std::move(m_Archive.Bytes);
    return isWhole;
}
