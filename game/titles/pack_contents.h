#pragma once

#include "game/titles/title.h"

#include <unordered_map>

// The files of the user that go into a pack, each once.
class CPackContents {
public:
    struct SEntry {
        CMwNodRef<CSystemFid> File;
        // the file's path in the pack counts from this folder, except in a pack of a single skin or media file
        CMwNodRef<CSystemFids> BaseFolder;
        // the author lets others see the file before they have the pack; only the title's descriptor notes this
        bool IsSeenWithoutPack = false;
        bool IsVisible = false; // false for internal files, which the editor of packs lists last

        bool operator==(const SEntry&) const = default;
    };

    // Adds a file of the user. A new entry gets `baseFolder` as its BaseFolder if the file lies in there, otherwise the
    // user's folder. Returns false for files from elsewhere, for links to another place, and for what is private, even
    // if a descriptor names it: settings, profiles with their passwords, caches.
    bool AddIfAllowed(CSystemFid* file, bool isSeenWithoutPack, bool isVisible, CSystemFids* baseFolder = nullptr);
    bool Holds(const CSystemFid& file) const { return m_Places.contains(&file.GetMaster()); }
    void DropMissing(); // removes files that do not exist any more
    void Clear();

    const std::vector<SEntry>& Get() const { return m_Entries; }
    // the files of the user that `AddIfAllowed` has refused, as paths from the user's folder
    const std::vector<CFastStringInt>& GetRefused() const { return m_Refused; }

private:
    std::vector<SEntry> m_Entries;
    std::unordered_map<const CSystemFid*, size_t> m_Places;
    std::vector<CFastStringInt> m_Refused;
};

// All that belongs to a title, as its descriptor says.
struct STitleContents {
    SDrovaTitleDesc Desc;
    // `OfTitle` holds the files of the title itself and of the folders that the descriptor lists. `Extra` holds single
    // files, which the descriptor lists or the author adds in the editor.
    CPackContents OfTitle, Extra;
    // files that the descriptor names, but that were not found; a missing cover or logo is not noted
    std::vector<CFastStringInt> Missing;
    // The campaign that the game made from the title's folder of maps, and the file whose name the campaign gets in the
    // pack. Both are null if the title has a campaign file already, or no folder of maps.
    CMwNodRef<CGameCtnCampaign> GeneratedCampaign;
    CMwNodRef<CSystemFid> GeneratedCampaignFile;
};

// `known` are the titles on which this one may be based.
bool LoadPackContentsFromXml(CSystemFid& file, CGameDrovaTitle::List known, STitleContents* contents,
                             CFastString* error);
