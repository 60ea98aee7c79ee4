#pragma once

#include "core/archive_fields.h"

// Short forms for classes with many chunks and many old layouts.

// For DoFields, in the place of values that are no longer used.
template <size_t N> using OldReals = std::array<float, N>;
template <size_t N> using OldNods = std::array<CMwNodRef<CMwNod>, N>;
using OldNod = CMwNodRef<CMwNod>;

// A value of an old layout, to be converted.
template <class T> T ReadField(CClassicArchive& archive)
{
    T value{};
    DoField(archive, value);
    return value;
}

// Handlers of chunks that take one line, where "it" is the object: a call, or only a list of fields.
#define RUNS(...) []([[maybe_unused]] Self& it, CClassicArchive& archive) { __VA_ARGS__; }
#define STORES(...) RUNS(DoFields(archive, __VA_ARGS__))
// The same for a chunk that begins with its "version".
#define VERSIONED(newest, ...) RUNS(if (u32 version = newest; CheckChunkVersion(archive, &version)) __VA_ARGS__)
