#pragma once

#include "game/map/catalog/article.h"

#include <unordered_map>

// Finds an article in a list by name and collection. The finder first tries the place where the article was the last
// time, because maps look up each of their blocks among thousands.
class CArticleFinder {
public:
    static constexpr u32 kNone = 0xFFFFFFFF;
    u32 FindIgnoringAuthor(std::span<const CMwNodRef<CGameCtnArticle>> articles, const SGameCtnIdentifier& ident);

private:
    std::unordered_map<u32, u32> m_Places; // for each name, the last known index of its article
    size_t m_LastListSize = 0;             // how many articles there were when m_Places was filled
};
