#pragma once

#include "platform/types.h"

#include <memory>

u64 GetHostAllocatedBytes(); // what this program holds of its heap

// Pages straight from the host, beside the heap.
struct SHostBlockRelease {
    void operator()(void* block) const;
    size_t Size;
};
using SHostBlock = std::unique_ptr<void, SHostBlockRelease>;
SHostBlock TryAllocate(size_t size); // null when the host has no more
