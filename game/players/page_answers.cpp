/*
 * Keeps a player's answers in two lists, Pages and Layers. FindPageAnswer searches both before it
 * adds an answer, so it never adds an id twice, and RemovePageAnswer can skip Layers after a hit
 * in Pages.
 */
#include "game/players/page_answers.h"

#include <algorithm>

SPlayerPageAnswer* SPlayerPageAnswers::FindPageAnswer(std::string_view pageId, bool create, bool* isPage)
{
    for (std::vector<SPlayerPageAnswer>* list : { &Pages, &Layers }) {
        const auto found = std::ranges::find(*list, pageId, &SPlayerPageAnswer::PageId);
        if (found == list->end()) continue;
        if (isPage) *isPage = list == &Pages;
        return &*found;
    }
    if (!create) return nullptr;
    // Players can send answers to invented pages, so only this many are kept, and the oldest one is dropped.
    constexpr size_t kMaxPages = 64;
    std::vector<SPlayerPageAnswer>& list = !isPage || *isPage ? Pages : Layers;
    if (&list == &Pages && Pages.size() >= kMaxPages) Pages.erase(Pages.begin());
    // The pointer leads into the vector, so a later addition or removal can leave it dangling.
    return &list.emplace_back(SPlayerPageAnswer{ .PageId = CFastString(pageId) });
}

void SPlayerPageAnswers::RemovePageAnswer(std::string_view pageId)
{
    const auto isIt = [pageId](const SPlayerPageAnswer& answer) { return answer.PageId == pageId; };
    if (std::erase_if(Pages, isIt) == 0) std::erase_if(Layers, isIt);
}
