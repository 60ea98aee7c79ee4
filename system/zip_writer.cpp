/*
 * Writes a zip archive into m_Archive with minizip, whose file calls are lambdas that work on this
 * buffer. AddFile starts, fills and ends one entry, and Close appends the directory, moves the
 * bytes out and leaves m_Zip null. That null also tells the destructor that nothing is left to
 * close.
 */
#include "system/zip_writer.h"

#include "system/packed_date_time.h"

#include <minizip/zip.h>

static CClassicBufferMemory& BufferOf(void* stream) { return *static_cast<CClassicBufferMemory*>(stream); }

CZipWriter::CZipWriter()
{
    // minizip copies this table. What must last is m_Archive, whose address the open call hands
    // back as the file handle.
    zlib_filefunc64_def functions{
        .zopen64_file = [](void* buffer, const void*, int) { return buffer; },
        .zread_file = [](void*, void* stream, void* data, uLong size) -> uLong {
            return BufferOf(stream).Read(data, u32(size));
        },
        .zwrite_file = [](void*, void* stream, const void* data, uLong size) -> uLong {
            return BufferOf(stream).Write(data, u32(size));
        },
        .ztell64_file = [](void*, void* stream) -> ZPOS64_T { return BufferOf(stream).GetPosition(); },
        .zseek64_file = [](void*, void* stream, ZPOS64_T offset, int origin) -> long {
            CClassicBufferMemory& buffer = BufferOf(stream);
            const u32 start = origin == ZLIB_FILEFUNC_SEEK_SET   ? 0
                              : origin == ZLIB_FILEFUNC_SEEK_CUR ? buffer.GetPosition()
                                                                 : buffer.GetSize();
            // The sum wraps at 32 bits, so an offset that stands for a negative number works, too:
            // from position 100, an offset of -30 leads to 70.
            buffer.SetPosition(start + u32(offset));
            return 0;
        },
        .zclose_file = [](void*, void*) { return 0; },
        .zerror_file = [](void*, void*) { return 0; },
        .opaque = &m_Archive,
    };
    m_Zip = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &functions);
}

CZipWriter::~CZipWriter()
{
    if (m_Zip) zipClose(m_Zip, nullptr);
}

bool CZipWriter::AddFile(const CFastString& name, std::span<const u8> content)
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    // minizip counts months from 0, so December is 11. The `1u` keeps the result unsigned, because
    // braces refuse to narrow an int.
    const zip_fileinfo info{ { now.Second, now.Minute, now.Hour, now.Day, now.Month - 1u, now.Year }, 0, 0, 0 };
    if (zipOpenNewFileInZip(m_Zip, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                            Z_DEFAULT_COMPRESSION) != ZIP_OK)
        return false;
    const bool isWritten = zipWriteInFileInZip(m_Zip, content.data(), u32(content.size())) == ZIP_OK;
    return zipCloseFileInZip(m_Zip) == ZIP_OK && isWritten;
}

bool CZipWriter::Close(std::vector<u8>* archive)
{
    // zipClose writes the directory, so the bytes may only be moved out after it.
    const bool isWhole = zipClose(std::exchange(m_Zip, nullptr), nullptr) == ZIP_OK;
    *archive = std::move(m_Archive.Bytes);
    return isWhole;
}
