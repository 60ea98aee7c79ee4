#pragma once

#include "core/archive.h"

// What only a newer program knows is no damage: the file stays where it is, for when the user has updated.
inline constexpr s32 kOfNewerProgram = 2; // the code of the exception

inline void RequireKnownVersion(const CClassicArchive& archive, u32 version, u32 first, u32 newest,
                                std::string_view what)
{
    if (version < first || version > newest) archive.ThrowCorrupted(what, version > newest ? kOfNewerProgram : 0);
}
