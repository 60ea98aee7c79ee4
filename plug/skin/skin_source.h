#pragma once

#include "system/fids.h"

class CSystemPackDesc;

// Where the files of a skin come from: a folder, a single file, or a file that players share, in which nothing is found
// until it is on this computer. Names never lead out of the skin.
class CPlugSkinSource {
public:
    CPlugSkinSource(CSystemFids* folder = nullptr) : m_Folder(folder) {}
    CPlugSkinSource(CSystemFid* file) : m_File(file) {}
    CPlugSkinSource(CSystemPackDesc* content) : m_Content(content) {}

    CSystemFid* FindFile(std::string_view names, u32 classId) const; // for the form of `names`, see SSystemWantedFile
    CSystemFids* FindFolder(std::string_view name) const;

    static bool AreNamesInside(std::string_view names);

private:
    CSystemFids* m_Folder = nullptr;
    CSystemFid* m_File = nullptr;
    CSystemPackDesc* m_Content = nullptr;
};
