#pragma once

#include <cstddef>

// How many bytes this thread has asked for since the object was made, whether or not it gave them back. The address
// sanitizer does the counting: a build without it sees none.
class CAllocations {
public:
    CAllocations();
    size_t GetRequestedBytes() const;

private:
    const size_t m_Before;
};
