#pragma once

#include "platform/types.h"

#include <string_view>

// A file of the host as memory: only what is looked at gets read, and nothing is copied. When another program cuts the
// file meanwhile, zeros take the place of what is missing.
class CHostMappedFile {
public:
    CHostMappedFile() = default;
    CHostMappedFile(const CHostMappedFile&) = delete;
    CHostMappedFile& operator=(const CHostMappedFile&) = delete;
    ~CHostMappedFile();

    bool Open(std::u16string_view path); // once
    std::string_view GetBytes() const { return { m_Data, m_Size }; }
    bool IsCut() const { return m_IsCut; }

private:
    friend struct SMissingPages;

    char* m_Data = nullptr;
    size_t m_Size = 0;
    volatile bool m_IsCut = false;
    CHostMappedFile* m_Next = nullptr; // of all that are open
};
