#pragma once

#include "core/archive.h"
#include "plug/plug.h"

// What a folder of the user held when the program last looked, to tell at the next start whether anything changed.
class CPlugFileFidCache : public CPlug {
    MW_CLASS(CPlugFileFidCache, CPlug)

    struct SFile {
        CFastStringInt Path; // below the folder
        u64 Size = 0, LastWriteTime = 0;

        void Archive(CClassicArchive& archive);
        bool operator==(const SFile&) const = default;
    };

    bool Update(const CSystemFids& folder); // true when the disk differs; one that cannot be read changes nothing

    CFastStringInt FolderName; // with the name of its drive
    std::vector<SFile> Files;
};
