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
    constexpr size_t kMaxPages = 64; // players may invent pages, so the oldest answer is dropped beyond this number
    std::vector<SPlayerPageAnswer>& list = !isPage || *isPage ? Pages : Layers;
    if (&list == &Pages && Pages.size() >= kMaxPages) Pages.erase(Pages.begin());
    return &list.emplace_back(SPlayerPageAnswer{ .PageId = CFastString(pageId) });
}

void SPlayerPageAnswers::RemovePageAnswer(std::string_view pageId)
{
    const auto isIt = [pageId](const SPlayerPageAnswer& answer) { return answer.PageId == pageId; };
    if (std::erase_if(Pages, isIt) == 0) std::erase_if(Layers, isIt);
}
