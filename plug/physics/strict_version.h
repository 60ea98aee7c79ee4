#pragma once

#include "core/chunk_rows.h"

// Archives a version number and returns it. A newer version makes the load fail, so that no object is used that is only
// half known. The file does not count as damaged.
u32 DoKnownVersion(CClassicArchive& archive, u32 newest);

// Like VERSIONED, for classes that must be loaded whole: a chunk of a newer version ends the loading.
#define VERSIONED_STRICT(newest, ...)                                                                                  \
    RUNS([[maybe_unused]] const u32 version = DoKnownVersion(archive, newest); __VA_ARGS__)
