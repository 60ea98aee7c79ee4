#pragma once

#include "core/nod_link.h"

#include <memory>
#include <span>
#include <vector>

class CGameCtnApp;
class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// Blocks and items that a map of others brings: as long as this lives they stand in for those that the user has under
// the same names. What they refer to lies around them as it does where they were made.
class CMapItems {
public:
    CMapItems(CGameCtnApp& app, std::span<const CMwNodRef<CSystemPackDesc>> files);
    CMapItems(const CMapItems&) = delete;
    ~CMapItems();

    static bool IsPart(const CSystemPackDesc& file); // by its name

private:
    struct SExchange {
        CMwNodRef<CGameCtnArticle> Guest, Own; // null: the user has none
    };
    void Offer(CSystemFid& file, const CSystemFid& source);

    const CMwNodLink<CGameCtnApp> m_App;
    std::vector<CMwNodRef<CSystemFid>> m_Files;
    std::vector<SExchange> m_Exchanges;
};
