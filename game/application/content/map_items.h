#pragma once

#include "core/nod_link.h"

#include <memory>
#include <span>
#include <vector>

class CGameCtnApp;
class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// The blocks and items that come with a map as files of their own, because the map's file only contains their names. If
// the user is a guest on a server, the server tells which files these are. Otherwise the map itself tells:
// CGameCtnChallenge::CustomContents. As long as this object lives, these blocks and items replace those that the user
// has under the same names. The files lie in kFolderOfMapItems, under the paths that they had where they were made, so
// that an item finds its mesh there.
class CInstalledMapItems {
public:
    CInstalledMapItems(const CGameCtnApp& app, const CGameCtnChallenge& map);
    CInstalledMapItems(const CInstalledMapItems&) = delete;
    ~CInstalledMapItems();

    // Adds blocks and items that a macroblock was made with, where the catalogue has none of the same name. Returns
    // false if nothing new was added.
    bool AddFromMacroblock(const std::vector<CMwNodRef<CSystemPackDesc>>& contents);
    // If `file` came with the map or with a macroblock, returns its entry among the shared files. Otherwise returns
    // null.
    CSystemPackDesc* FindContent(const CSystemFid& file) const;
    static bool BelongsToBlockOrItem(const CSystemPackDesc& file); // goes by the path of the file
    // The files that the map was made with. When the map is saved, the cache keeps a note of them:
    // system/packs/used_files.h
    const std::vector<CMwNodRef<CSystemPackDesc>>& GetCustomContents() const { return m_CustomContents; }

private:
    struct SExchange {
        // `Incoming` is an article that came with the map or with a macroblock. `Own` is the user's article that it
        // replaces, or null.
        CMwNodRef<CGameCtnArticle> Incoming, Own;
    };
    struct SFile {
        CMwNodRef<CSystemFid> Place;
        CMwNodRef<CSystemPackDesc> Content;
        bool UserHasSameFile;     // the user has this very file under the same path
        bool IsFromMacroblock;    // true: the file is ignored if the catalogue has a block or item of the same name
        bool IsAddedByThisObject; // false: another CInstalledMapItems has placed the file in kFolderOfMapItems
    };
    void Place(const CMwNodRef<CSystemPackDesc>& content, bool isFromMacroblock);
    bool HasSameModelFiles(const SFile& file, const CGameCtnArticle& own) const;
    // puts a block or item into the catalogue; false: the map does not use this file
    bool TryToMakeAvailable(const SFile& file);

    const CMwNodLink<CGameCtnCatalog> m_Catalog;
    std::vector<CMwNodRef<CSystemPackDesc>> m_CustomContents;
    std::vector<SFile> m_Files;
    std::vector<SExchange> m_Exchanges;
};
