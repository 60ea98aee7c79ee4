#pragma once

#include "core/chunk_rows.h"

// Archives the version of a chunk and returns it. Half a vehicle or half a character must not move, so a newer one
// fails the load; its file does not count as damaged.
u32 DoKnownVersion(CClassicArchive& archive, u32 newest);

// A handler like VERSIONED, for such classes.
#define WHOLE(newest, ...) RUNS([[maybe_unused]] const u32 version = DoKnownVersion(archive, newest); __VA_ARGS__)
