#pragma once

#include <cstddef>

// Counts the bytes that this thread has asked for since the object was made, including those that the thread gave back.
// The address sanitizer does the counting: in a build without it, the count stays 0.
class CAllocations {
public:
    CAllocations();
    size_t GetRequestedBytes() const;

private:
    const size_t m_Before;
};
