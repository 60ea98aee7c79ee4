#pragma once

#include "core/chunk_rows.h"

// Archives the version of a chunk and returns it. Half a vehicle must not drive, so a newer one fails the load; its
// file does not count as damaged.
u32 DoKnownVersion(CClassicArchive& archive, u32 newest);
