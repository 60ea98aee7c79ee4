/*
 * Routes minizip's file calls to a CClassicBuffer. The stream's address travels as `opaque`, the
 * open call returns it as the file handle, and reading, writing and seeking cast that handle back.
 * Closing leaves the stream alone, as it belongs to the caller.
 */
#include "system/zip/zip_stream.h"

static CClassicBuffer& BufferOf(void* stream) { return *static_cast<CClassicBuffer*>(stream); }

zlib_filefunc64_def ZipFunctionsOn(CClassicBuffer& stream)
{
    return {
        .zopen64_file = [](void* buffer, const void*, int) { return buffer; },
        .zread_file = [](void*, void* buffer, void* data, uLong size) -> uLong {
            return BufferOf(buffer).Read(data, u32(size));
        },
        .zwrite_file = [](void*, void* buffer, const void* data, uLong size) -> uLong {
            return BufferOf(buffer).Write(data, u32(size));
        },
        .ztell64_file = [](void*, void* buffer) -> ZPOS64_T { return BufferOf(buffer).GetPosition(); },
        .zseek64_file = [](void*, void* buffer, ZPOS64_T offset, int origin) -> long {
            CClassicBuffer& file = BufferOf(buffer);
            const u64 position = offset + (origin == ZLIB_FILEFUNC_SEEK_SET   ? 0
                                           : origin == ZLIB_FILEFUNC_SEEK_CUR ? file.GetPosition()
                                                                              : file.GetSize());
            // The end itself is a valid target. In a stream of 100 bytes, seeking to the end with
            // offset 0 gives 100, while offset 101 from the start fails and leaves the position as
            // it was.
            if (position > file.GetSize()) return -1;
            file.SetPosition(u32(position));
            return 0;
        },
        .zclose_file = [](void*, void*) { return 0; },
        .zerror_file = [](void*, void*) { return 0; },
        .opaque = &stream,
    };
}
