#pragma once

#include "control/text/url_links.h"

// Where a link leads: out of the program, to a page, or to where the page's own place goes on.
inline constexpr u32 kLinkOutside = 0, kLinkPage = 1, kLinkGoto = 2;

// What the program follows when a link was clicked. On a page "post(http://h.x/u?n=who,pic)" sends what the user has
// put into its entries: the text of "who", and the file of "pic". Empty for what pages may not lead to.
SUrlLinkInfo DrovalinkResolveLink(const SUrlLinkInfo& clicked);

// Without the "post(" around it. False: there is none.
bool TakePostData(CFastString* url, CFastString* data);

// Pages come from strangers. Their media are on the web, or among those of the program.
bool IsPageMediaUrl(std::string_view url);
// Their links may also be commands to the program, like "#join=", which nobody but the user gives.
struct SPageLinkRights {
    bool IsAllowed = false, NeedsUser = false;
};
SPageLinkRights GetPageLinkRights(CFastString url, u32 kind);
