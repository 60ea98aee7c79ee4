#pragma once

#include "system/fids.h"

// A file that is wanted from a skin or from other content: of a class, under one of several names separated by ';'.
// With a '*' before them, or for ".", a content that is a single file fits under any name.
struct SSystemWantedFile {
    static constexpr u32 kAnyClass = 0xFFFFFFFF; // then the names are whole, with their extensions

    SSystemWantedFile(std::string_view names, u32 classId = kAnyClass);

    CSystemFid* FindIn(CSystemFids& folder) const; // under the first name that is there
    CSystemFid* FindIn(CSystemFids& folder, std::u16string_view path) const;
    bool TakesSingleFile(u32 classIdOfFile) const;

    std::vector<CFastStringInt> Names;
    u32 ClassId;
    bool TakesAnyName;
};
