#pragma once

#include "game/titles/title.h"

#include <unordered_map>

// The files of the user that go into a pack, each once.
class CPackContents {
public:
    struct SEntry {
        CMwNodRef<CSystemFid> File;
        CMwNodRef<CSystemFids> Folder; // the file's path in the pack counts from this folder
        bool IsPublic = false;         // other people may see the file before they have the pack
        bool IsVisible = false;        // lists of files show the file

        bool operator==(const SEntry&) const = default;
    };

    // Adds a file of the user. Its path in the pack counts from `folder` if it lies in there, otherwise from the user's
    // folder. Returns false for files from elsewhere, and for what is private, even if a descriptor names it: settings,
    // profiles with their passwords, caches.
    bool Add(CSystemFid* file, bool isPublic, bool isVisible, CSystemFids* folder = nullptr);
    bool Holds(const CSystemFid& file) const { return m_Places.contains(&file.GetMaster()); }
    void DropMissing(); // removes files that do not exist any more
    void Clear();

    const std::vector<SEntry>& Get() const { return m_Entries; }
    // the private files that `Add` has refused, as paths from the user's folder
    const std::vector<CFastStringInt>& GetRefused() const { return m_Refused; }

private:
    std::vector<SEntry> m_Entries;
    std::unordered_map<const CSystemFid*, size_t> m_Places;
    std::vector<CFastStringInt> m_Refused;
};

// All that belongs to a title, as its descriptor says.
struct STitleContents {
    SDrovaTitleDesc Desc;
    // `OfTitle` holds the files of the title itself and of the folders that the descriptor lists. `Extra` holds the
    // files that the descriptor lists one by one.
    CPackContents OfTitle, Extra;
    std::vector<CFastStringInt> Missing; // files that the descriptor names, but that were not found
    // The campaign that the game made from the title's folder of maps, and the file in which it is to be saved. Both
    // are null if the title has a campaign file already, or if its descriptor names no folder of maps.
    CMwNodRef<CGameCtnCampaign> Campaign;
    CMwNodRef<CSystemFid> CampaignFile;
};

// `known` are the titles on which this one may be based.
bool LoadPackContentsFromXml(CSystemFid& file, CGameDrovaTitle::List known, STitleContents* contents,
                             CFastString* error);
