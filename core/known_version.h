#pragma once

#include "core/archive.h"

// Damaged files in the user folders are moved away. A file with data that only a newer program knows is not damaged: it
// stays in its place, and can be read after an update.
inline constexpr s32 kNewerVersionCode = 2; // the code of the exception for data of a newer program
inline constexpr const char16_t* kSavedByNewerProgram = u"The file was saved by a newer program"; // and its text

inline void RequireKnownVersion(const CClassicArchive& archive, u32 version, u32 first, u32 newest,
                                std::string_view message)
{
    if (version < first || version > newest) archive.ThrowCorrupted(message, version > newest ? kNewerVersionCode : 0);
}
