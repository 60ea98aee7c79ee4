#pragma once

#include "core/stream.h"

// returns the path as archives write it: in UTF-8, with '/' as separator
CFastString ToZipName(const CFastStringInt& path);

// Makes a zip archive in memory. Refuses contents that are too large for CZipReader.
class CZipWriter {
public:
    CZipWriter();
    ~CZipWriter();
    CZipWriter(const CZipWriter&) = delete;

    // Adds a file with the current date.
    bool AddFile(const CFastString& name, std::span<const u8> content, bool compress = true);
    // A file's content that is compressed before it is added, for example by another thread. All such files get the
    // same date, so that the same files give the same archive, byte for byte.
    struct SPacked {
        std::vector<u8> Bytes;
        u32 Size = 0, Checksum = 0; // size and checksum of the unpacked content
    };
    static SPacked Pack(std::span<const u8> content);
    bool AddPacked(const CFastString& name, const SPacked& file);
    bool Close(std::vector<u8>* archive);

private:
    struct SDate;
    bool OpenEntry(const CFastString& name, u64 size, const SDate& date, bool compress, bool isPacked);

    CClassicBufferMemory m_Archive;
    void* m_Zip;
    u64 m_EntryCount = 0, m_TotalSize = 0; // m_TotalSize is the sum of the unpacked sizes
};
