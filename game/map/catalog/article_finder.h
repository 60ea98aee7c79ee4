#pragma once

#include "game/map/catalog/article.h"

#include <unordered_map>

// Finds the article of a name in a list, whoever made what it stands for. Maps ask for each of their blocks among
// thousands: where an article stood the last time is tried first.
class CArticleFinder {
public:
    static constexpr u32 kNone = 0xFFFFFFFF;
    u32 Find(std::span<const CMwNodRef<CGameCtnArticle>> articles, const SGameCtnIdentifier& ident);

private:
    std::unordered_map<u32, u32> m_Places; // by the names
    size_t m_Count = 0;                    // of the articles, when all were looked at
};
