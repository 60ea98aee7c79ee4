/*
 * Adds up the sizes of allocations per thread through a sanitizer hook, which is installed during
 * static initialization. Each object subtracts the sum that it found when it was made.
 */
#include "tests/allocations.h"

// Weak, so that a build without the sanitizer still links and finds a null address here.
extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                                       void (*)(const volatile void*));

static thread_local size_t s_Bytes = 0;
[[maybe_unused]] static const bool s_IsCounting =
    __sanitizer_install_malloc_and_free_hooks &&
    __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t size) { s_Bytes += size; },
                                              [](const volatile void*) {});

CAllocations::CAllocations() : m_Before(s_Bytes) {}
size_t CAllocations::GetRequestedBytes() const { return s_Bytes - m_Before; }
