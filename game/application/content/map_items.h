#pragma once

#include "core/nod_link.h"

#include <memory>
#include <span>
#include <vector>

class CGameCtnApp;
class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// Whatever a map of others needs, as its server tells it, or as one has told it on a former visit: a map's file knows
// its blocks and items by their names alone.
struct SMapContents {
    SMapContents(const CGameCtnApp& app, const CGameCtnChallenge& map);

    std::vector<CMwNodRef<CSystemPackDesc>> Files;
    bool AreTold = false;  // now
    bool IsByUser = false; // who may have changed since what he has on it
};

// Blocks and items that a map of others brings: as long as this lives they stand in for those that the user has under
// the same names. What they refer to lies around them as it does where they were made.
class CMapItems {
public:
    CMapItems(const CGameCtnApp& app, const SMapContents& contents);
    CMapItems(const CMapItems&) = delete;
    ~CMapItems();

    CSystemPackDesc* FindContent(const CSystemFid& file) const; // null for who is none of them
    static bool IsPart(const CSystemPackDesc& file);            // by its name

private:
    struct SExchange {
        CMwNodRef<CGameCtnArticle> Guest, Own; // null: the user has none
    };
    struct SFile {
        CMwNodRef<CSystemFid> Place;
        CMwNodRef<CSystemPackDesc> Content;
        bool IsOfUser; // he has the same at the same place
    };
    bool IsSame(const SFile& file, const CGameCtnArticle& own) const;
    void Offer(const SFile& file, const SMapContents& contents);

    const CMwNodLink<CGameCtnCatalog> m_Catalog;
    std::vector<SFile> m_Files;
    std::vector<SExchange> m_Exchanges;
};
