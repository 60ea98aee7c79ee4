#pragma once

#include "platform/types.h"

#include <span>
#include <vector>

// Splits what comes by TCP into the packets that were sent. Each packet stands behind its length.
class CNetFrameReader {
public:
    explicit CNetFrameReader(u32 maxSize) : m_MaxSize(maxSize) {}

    void Add(std::span<const u8> bytes);
    size_t GetSize() const { return m_Bytes.size() - m_Done; } // bytes that Next has not returned yet
    enum EResult { Incomplete, Complete, Damaged };
    EResult Next(std::vector<u8>* frame);

private:
    const u32 m_MaxSize;
    std::vector<u8> m_Bytes;
    size_t m_Done = 0;
};
