#pragma once

#include "game/drovalink/elements/entry.h"

// A file that the user picks. A page can send no other files.
class CGameDrovalinkFileEntry : public CGameDrovalinkEntry {
    MW_CLASS(CGameDrovalinkFileEntry, CGameDrovalinkEntry)

    CGameDrovalinkFileEntry(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                            CGameDrovalinkFrame* parent);
    std::optional<SPostData> GetPostData() const override; // empty until the user has chosen a file

private:
    void SetFileType(std::string_view word);
    void OpenFileChooser();
    void OnFileChoosen();

    std::vector<u32> m_ClassIds; // empty: files of any class
    // which of the user's folders the player chooses from, as a kind of SSystemStdFolders
    s32 m_FolderKind;
    CFastStringInt FullFileName;
};
