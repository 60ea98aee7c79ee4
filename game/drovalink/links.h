#pragma once

#include "control/text/url_links.h"

// Where a link opens: outside the program, in the in-game browser, or in place of the page that holds it.
inline constexpr u32 kLinkOutside = 0, kLinkInBrowser = 1, kLinkInPlaceOfPage = 2;

// Returns the link that the program follows when `clicked` was clicked. On a page "post(http://h.x/u?n=who,pic)" sends
// what the user has put into the page's entries: the text of "who", and the file of "pic". The link is empty if pages
// may not lead there.
SUrlLinkInfo DrovalinkResolveLink(const SUrlLinkInfo& clicked);

// Removes the "post(" around `url`, and moves the name of the entry at its end to `entryName`. Returns false if there
// is no "post(".
bool UnwrapPostUrl(CFastString* url, CFastString* entryName);

// Whether a page may show the media at `url`. Pages come from strangers, so only addresses with "http://", "https://"
// and "file://" are allowed.
bool IsPageMediaUrl(std::string_view url);
// Whether a page may have a link to an address. `NeedsUserAction` is true for links out of the program, and for
// commands like "#join=". The script of a page can only open such a link if TakeUserAction returns true, for example
// after a click of the player.
struct SPageLinkRights {
    bool IsAllowed = false, NeedsUserAction = false;
};
SPageLinkRights GetPageLinkRights(CFastString url, u32 kind);
