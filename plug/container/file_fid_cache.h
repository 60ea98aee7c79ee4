#pragma once

#include "core/archive.h"
#include "plug/plug.h"

// The files in a folder of the user, as the program last saw them. The program saves this list when it has changed, but
// does not use it otherwise.
class CPlugFileFidCache : public CPlug {
    MW_CLASS(CPlugFileFidCache, CPlug)

    struct SFile {
        CFastStringInt Path; // the path of the file below the folder FolderName
        u64 Size = 0, LastWriteTime = 0;

        void Archive(CClassicArchive& archive);
        bool operator==(const SFile&) const = default;
    };

    // Lists the files of `folder` anew. Returns true if this changes FolderName or Files. A folder that cannot be read
    // changes nothing.
    bool Update(const CSystemFids& folder);

    CFastStringInt FolderName; // begins with the name of a drive of the engine, such as ":user:"
    std::vector<SFile> Files;
};
