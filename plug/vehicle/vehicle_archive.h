#pragma once

#include "core/archive_fields.h"

// Archives the version of a chunk and returns it. Half a vehicle must not drive, so a newer one fails the load; its
// file does not count as damaged.
u32 DoKnownVersion(CClassicArchive& archive, u32 newest);

// For DoFields, in the place of values that are no longer used.
template <size_t N> using OldReals = std::array<float, N>;
template <size_t N> using OldNods = std::array<CMwNodRef<CMwNod>, N>;
using OldNod = CMwNodRef<CMwNod>;

// Handlers of chunks that take one line, where "it" is the object: a call, or only a list of fields.
#define RUNS(...) []([[maybe_unused]] Self& it, CClassicArchive& archive) { __VA_ARGS__; }
#define STORES(...) RUNS(DoFields(archive, __VA_ARGS__))
