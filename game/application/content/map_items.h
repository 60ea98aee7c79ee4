#pragma once

#include "core/nod_link.h"

#include <memory>
#include <span>
#include <vector>

class CGameCtnApp;
class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// Blocks and items that come with somebody else's map, whose file has only their names. The map's server tells which
// files these are; when the user plays alone, it is what the map was made with. As long as this lives, they stand in
// for those that the user has under the same names. What they refer to lies around them as it does where they were
// made.
class CMapItems {
public:
    CMapItems(const CGameCtnApp& app, const CGameCtnChallenge& map);
    CMapItems(const CMapItems&) = delete;
    ~CMapItems();

    // Of others, for what the user lacks: a macroblock brings its own along. False: nothing new came.
    bool Add(const std::vector<CMwNodRef<CSystemPackDesc>>& contents);
    CSystemPackDesc* FindContent(const CSystemFid& file) const; // null for who is none of them
    static bool IsPart(const CSystemPackDesc& file);            // by its name
    // That the map has here: who saves it notes them.
    const std::vector<CMwNodRef<CSystemPackDesc>>& GetContents() const { return m_Contents; }

private:
    struct SExchange {
        CMwNodRef<CGameCtnArticle> Guest, Own; // null: the user has none
    };
    struct SFile {
        CMwNodRef<CSystemFid> Place;
        CMwNodRef<CSystemPackDesc> Content;
        bool IsOfUser;     // he has the same at the same place
        bool IsForGaps;    // of a macroblock
        bool IsPlacedHere; // else by the map that is played meanwhile
    };
    void Place(const CMwNodRef<CSystemPackDesc>& content, bool isForGaps);
    bool IsSame(const SFile& file, const CGameCtnArticle& own) const;
    bool Offer(const SFile& file); // false: what the user has counts

    const CMwNodLink<CGameCtnCatalog> m_Catalog;
    std::vector<CMwNodRef<CSystemPackDesc>> m_Contents;
    std::vector<SFile> m_Files;
    std::vector<SExchange> m_Exchanges;
};
