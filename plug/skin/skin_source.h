#pragma once

#include "system/fids.h"

// What a player gives as a skin: a folder, the folder of an archive's content, or a single file. Names never lead out
// of it.
class CPlugSkinSource {
public:
    CPlugSkinSource(CSystemFids* folder = nullptr) : m_Folder(folder) {}
    CPlugSkinSource(CSystemFid* file) : m_File(file) {}

    // The first that is there of names parted by ';'. With a '*' before them, or for ".", a single file of the class
    // is taken whatever its name.
    CSystemFid* FindFile(std::string_view names, u32 classId) const;
    CSystemFids* FindFolder(std::string_view name) const;

    static bool AreNamesInside(std::string_view names);

private:
    CSystemFids* m_Folder = nullptr;
    CSystemFid* m_File = nullptr;
};
