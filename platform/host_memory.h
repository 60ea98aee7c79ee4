#pragma once

#include "platform/types.h"

#include <memory>

u64 GetHostAllocatedBytes(); // the bytes of the heap that this program uses

// Frees memory that came directly from the operating system, not from the heap.
struct SHostBlockRelease {
    void operator()(void* block) const;
    size_t Size;
};
using SHostBlock = std::unique_ptr<void, SHostBlockRelease>;
SHostBlock TryAllocate(size_t size); // returns null if the host refuses
