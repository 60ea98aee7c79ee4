#pragma once

#include "system/fids.h"

// Describes a file that is wanted from a skin or from other content: its class, and the names that it may have,
// separated by ';'. If the names begin with '*', or are ".", content that is a single file of the class fits under any
// name.
struct SSystemWantedFile {
    // Finds files of every class, by names that contain their extensions. Content that is a single file never fits.
    static constexpr u32 kAnyClass = 0xFFFFFFFF;

    SSystemWantedFile(std::string_view names, u32 classId = kAnyClass);

    // returns the first of the `Names` that exists in `folder`
    CSystemFid* FindByPathAndClass(CSystemFids& folder) const;
    CSystemFid* FindByPathAndClass(CSystemFids& folder, std::u16string_view filePath) const;
    bool AcceptsSingleFile(u32 classIdOfFile) const;

    std::vector<CFastStringInt> Names;
    u32 ClassId;
    bool IgnoresSingleFileName;
};
