#pragma once

#include "core/archive_fields.h"

// Short forms for classes with many chunks and many old layouts.

// Placeholders for values that are no longer used, to be passed to DoFields.
template <size_t N> using OldReals = std::array<float, N>;
template <size_t N> using OldNods = std::array<CMwNodRef<CMwNod>, N>;
using OldNod = CMwNodRef<CMwNod>;

// Reads one value by itself, such as one of an old layout that has to be converted.
template <class T> T ReadField(CClassicArchive& archive)
{
    T value{};
    DoField(archive, value);
    return value;
}

// Short handlers for chunks, in which "it" is the object. RUNS takes code, STORES a list of fields.
#define RUNS(...) []([[maybe_unused]] Self& it, CClassicArchive& archive) { __VA_ARGS__; }
#define STORES(...) RUNS(DoFields(archive, __VA_ARGS__))
// The same as RUNS, for a chunk that begins with its "version". Nothing runs if the version is newer than `newest`.
#define VERSIONED(newest, ...) RUNS(if (u32 version = newest; CheckChunkVersion(archive, &version)) __VA_ARGS__)
