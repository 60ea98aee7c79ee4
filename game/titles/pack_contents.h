#pragma once

#include "game/titles/title.h"

#include <unordered_map>

// The files of the user that go into a pack, each once.
class CPackContents {
public:
    struct SEntry {
        CMwNodRef<CSystemFid> File;
        CMwNodRef<CSystemFids> Folder; // its name in the pack counts from there
        bool IsPublic = false;         // others may see it before they have the pack
        bool IsVisible = false;        // in lists

        bool operator==(const SEntry&) const = default;
    };

    // Without a folder, that of the user: the file will stand where it stands now. False for files of others, and for
    // what is the user's alone, whatever names it: settings, profiles with their passwords, caches.
    bool Add(CSystemFid* file, bool isPublic, bool isVisible, CSystemFids* folder = nullptr);
    bool Holds(const CSystemFid& file) const { return m_Places.contains(&file.GetMaster()); }
    void DropMissing(); // that have gone from the disk since, and are nowhere else
    void Clear();

    const std::vector<SEntry>& Get() const { return m_Entries; }
    const std::vector<CFastStringInt>& GetRefused() const { return m_Refused; } // paths, as the user sees them

private:
    std::vector<SEntry> m_Entries;
    std::unordered_map<const CSystemFid*, size_t> m_Places;
    std::vector<CFastStringInt> m_Refused;
};

// All that belongs to a title, as its descriptor says.
struct STitleContents {
    SDrovaTitleDesc Desc;
    CPackContents OfTitle, Extra;         // what it is made of; what its author has added
    std::vector<CFastStringInt> Missing;  // that the descriptor names
    CMwNodRef<CGameCtnCampaign> Campaign; // made of a folder of maps, until the title has a file for it
    CMwNodRef<CSystemFid> CampaignFile;
};

// Known: the titles that it may be based on.
bool LoadPackContentsFromXml(CSystemFid& file, CGameDrovaTitle::List known, STitleContents* contents,
                             CFastString* error);
