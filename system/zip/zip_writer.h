#pragma once

#include "core/stream.h"

// Makes a zip archive in memory.
class CZipWriter {
public:
    CZipWriter();
    ~CZipWriter();
    CZipWriter(const CZipWriter&) = delete;

    bool AddFile(const CFastString& name, std::span<const u8> content, bool compress = true); // dated now
    bool Close(std::vector<u8>* archive);

private:
    CClassicBufferMemory m_Archive;
    void* m_Zip;
};
