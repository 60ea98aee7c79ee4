/*
 * Looks up an article by name and collection through remembered indices. Each index is checked
 * before use, so an outdated one costs a search but gives no wrong article.
 */
#include "game/map/catalog/article_finder.h"

#include <algorithm>

u32 CArticleFinder::FindIgnoringAuthor(std::span<const CMwNodRef<CGameCtnArticle>> articles,
                                       const SGameCtnIdentifier& ident)
{
    const auto isWanted = [&](const auto& article) {
        return article->Ident.Id == ident.Id && article->Ident.Collection == ident.Collection;
    };
    if (std::exchange(m_LastListSize, articles.size()) != articles.size()) {
        m_Places.clear();
        // Keeps the first index if several articles share a name. If that one is of another
        // collection, the search below replaces it.
        for (u32 i = 0; i < articles.size(); ++i) m_Places.try_emplace(articles[i]->Ident.Id.Value, i);
    }
    const auto known = m_Places.find(ident.Id.Value);
    if (known != m_Places.end() && known->second < articles.size() && isWanted(articles[known->second]))
        return known->second;
    const auto found = std::ranges::find_if(articles, isWanted);
    if (found == articles.end()) return kNone;
    return m_Places[ident.Id.Value] = u32(found - articles.begin());
}
