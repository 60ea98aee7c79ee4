#pragma once

#include "core/nod_link.h"

#include <memory>
#include <span>
#include <vector>

class CGameCtnApp;
class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// Whatever a map needs besides its file, which knows its blocks and items by their names alone: see the table at
// CSystemPackManager::GetMeantPackDesc.
struct SMapContents {
    SMapContents(const CGameCtnApp& app, const CGameCtnChallenge& map);

    std::vector<CMwNodRef<CSystemPackDesc>> Files;    // as its server tells it now, or as it was made with them
    std::vector<CMwNodRef<CSystemPackDesc>> OnVisits; // of former ones: for what the user lacks
};

// Blocks and items that a map of others brings: as long as this lives they stand in for those that the user has under
// the same names. What they refer to lies around them as it does where they were made.
class CMapItems {
public:
    CMapItems(const CGameCtnApp& app, const SMapContents& contents);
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
        bool IsForGaps;    // of a former visit, or of a macroblock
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
