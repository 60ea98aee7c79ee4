#pragma once

#include "platform/types.h"

#include <string_view>

// A file of the host as memory: its parts are read when they are looked at, and nothing is copied. If another program
// writes the file meanwhile, its bytes may change under the reader, and zeros take the place of what is cut off.
class CHostMappedFile {
public:
    CHostMappedFile() = default;
    CHostMappedFile(const CHostMappedFile&) = delete;
    CHostMappedFile& operator=(const CHostMappedFile&) = delete;
    ~CHostMappedFile();

    bool Open(std::u16string_view path); // may be called only once
    std::string_view GetBytes() const { return { m_Data, m_Size }; }
    bool HasChanged() const; // true if the file has changed since Open, or if a part of it could not be read

private:
    friend struct SMissingPages;

    int m_File = -1;
    u64 m_WriteTime = 0;
    char* m_Data = nullptr;
    size_t m_Size = 0;
    volatile bool m_LacksPages = false;
    CHostMappedFile* m_Next = nullptr; // next in the list of all open mapped files
};
