/*
 * Works out where a clicked link leads and what it sends. DrovalinkResolveLink takes off the
 * "post(" wrapper and looks for the page around the clicked control. For a link on a page it then
 * puts the texts of entries into the address, checks the result with GetPageLinkRights, and
 * fetches the data to post. Links outside pages only lose their wrapper.
 */
#include "game/drovalink/links.h"

#include "core/text/encode.h"
#include "game/drovalink/elements/entry.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "platform/text.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_map>

static bool StartsWithAny(std::string_view text, std::initializer_list<std::string_view> starts)
{
    return std::ranges::any_of(
        starts, [=](std::string_view start) { return EqualsNoCase(text.substr(0, start.size()), start); });
}

bool UnwrapPostUrl(CFastString* url, CFastString* entryName)
{
    constexpr std::string_view kStart = "post(";
    if (!StartsWithAny(*url, { kStart })) return false;
    url->erase(0, kStart.size());
    if (url->ends_with(')')) url->pop_back();
    if (const size_t comma = url->rfind(','); comma != url->npos) {
        *entryName = url->substr(comma + 1);
        url->resize(comma);
    }
    return true;
}

bool IsPageMediaUrl(std::string_view url) { return StartsWithAny(url, { "http://", "https://", "file://" }); }

SPageLinkRights GetPageLinkRights(CFastString url, u32 kind)
{
    CFastString entryName;
    NormalizeUrlString(url); // blanks and line breaks must not hide how the address begins
    // The address inside the wrapper may begin with blanks too, so it is normalized again.
    if (UnwrapPostUrl(&url, &entryName)) NormalizeUrlString(url);
    if (UnwrapPostUrl(&url, &entryName)) return {}; // only one "post(" is allowed
    const bool isCommand = StartsWithAny(url, { "drovasphere://", "#" });
    const size_t colon = url.find_first_of(":/?#");
    // A colon before any "/", "?" or "#" ends a scheme, unless a digit follows, which makes it a
    // port. So "mailto:a" has a scheme, but "h.x:80/a" and "a/b:c" have none and count as open.
    const bool hasScheme = colon < url.size() && url[colon] == ':' && !(url[colon + 1] >= '0' && url[colon + 1] <= '9');
    const bool isOpen = !hasScheme || isCommand || StartsWithAny(url, { "http://", "https://" }) ||
                        (kind != kLinkOutside && IsPageMediaUrl(url));
    return { isOpen, isCommand || kind == kLinkOutside };
}

static CGameDrovalinkEntry::SPostData FindPostData(const CGameDrovalinkPage& page, std::string_view name)
{
    const auto& entries = page.GetEntries();
    // Goes backwards, so that the last entry of a name wins. An entry without data to post is
    // passed over for an earlier one of the same name.
    for (auto entry = entries.rbegin(); entry != entries.rend() && !name.empty(); ++entry)
        if (EqualsNoCase(entry->second->Name, name))
            if (const auto data = entry->second->GetPostData()) return *data;
    // If no entry fits, the name itself is sent as the text.
    return { FromUtf8(name) };
}

// Replaces each value in `url` that is the name of an entry by the text of this entry. Returns an empty text if the
// result is too long for any server. An address without values stays as it is.
static CFastString PutInEntries(const CGameDrovalinkPage& page, std::string_view url)
{
    constexpr size_t kLongest = 0x10000;
    if (url.find('=') == url.npos) return CFastString(url);
    std::unordered_map<CFastStringInt, const CGameDrovalinkEntry*> entries; // the last entry of each name
    for (const auto& [place, entry] : page.GetEntries()) entries[FoldCase(FromUtf8(entry->Name))] = entry;
    CFastString text;
    // Each round handles one "=" and cuts the part it has copied off `url`. In "u?n=who&k=5" the
    // first round writes "u?n=" and the text of "who", and leaves "&k=5". Without a further "=",
    // npos + 1 gives 0 and ends the loop. The length is checked in each round because many values
    // can name the same long entry.
    for (size_t value; (value = url.find('=') + 1) != 0 && text.size() <= kLongest;) {
        const std::string_view name = url.substr(value, url.find('&', value) - value);
        const auto entry = entries.find(FoldCase(FromUtf8(name)));
        text += url.substr(0, value);
        // Encoded, so that a "&" or "=" typed by the player cannot add parameters to the address.
        text += entry != entries.end() ? UrlEncode(entry->second->Value) : CFastString(name);
        url.remove_prefix(value + name.size());
    }
    text += url;
    return text.size() <= kLongest ? text : CFastString();
}

static CGameDrovalinkPage* FindPageOf(const CControlBase* control)
{
    for (; control; control = control->GetParent())
        if (const auto* frame = dynamic_cast<const CDrovalinkPageFrame*>(control)) return frame->Page.Get();
    return nullptr;
}

SUrlLinkInfo DrovalinkResolveLink(const SUrlLinkInfo& clicked)
{
    SUrlLinkInfo link = clicked;
    CFastString url = ToUtf8(clicked.Url), entryName;
    // A link that is already marked as a post stays one without the wrapper.
    link.IsPost |= UnwrapPostUrl(&url, &entryName);
    if (const CGameDrovalinkPage* const page = FindPageOf(clicked.Owner)) {
        link.PageContext = page->GetParams().HttpContext;
        url = PutInEntries(*page, url);
        // Checked after the entries are put in, so that the decision is about the address that is
        // followed.
        if (!GetPageLinkRights(url, link.Kind).IsAllowed) return {};
        const auto sent = FindPostData(*page, entryName);
        link.PostData = sent.Text;
        link.IsPostDataFile = sent.IsFile;
    }
    link.Url = FromUtf8(url);
    return link;
}
