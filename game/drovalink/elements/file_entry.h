#pragma once

#include "game/drovalink/elements/entry.h"

// A file that the user picks, among those of one kind. The page sends that one and no other.
class CGameDrovalinkFileEntry : public CGameDrovalinkEntry {
    MW_CLASS(CGameDrovalinkFileEntry, CGameDrovalinkEntry)

    CGameDrovalinkFileEntry(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                            CGameDrovalinkFrame* parent);
    std::optional<SPostData> GetPostData() const override; // none until the user has chosen

private:
    void SetFileType(std::string_view word);
    void OpenFileChooser();
    void OnFileChoosen();

    std::vector<u32> m_ClassIds; // none: any
    s32 m_Folder;                // of the user's
    CFastStringInt FullFileName;
};
