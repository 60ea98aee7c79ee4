#include "game/drovalink/links.h"

#include "core/text/encode.h"
#include "game/drovalink/elements/entry.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "system/paths.h"

#include <algorithm>

static bool StartsWithAny(std::string_view text, std::initializer_list<std::string_view> starts)
{
    return std::ranges::any_of(
        starts, [=](std::string_view start) { return EqualsNoCase(text.substr(0, start.size()), start); });
}

bool TakePostData(CFastString* url, CFastString* data)
{
    constexpr std::string_view kStart = "post(";
    if (!StartsWithAny(*url, { kStart })) return false;
    url->erase(0, kStart.size());
    if (url->ends_with(')')) url->pop_back();
    if (const size_t comma = url->rfind(','); comma != url->npos) {
        *data = url->substr(comma + 1);
        url->resize(comma);
    }
    return true;
}

bool IsPageMediaUrl(std::string_view url) { return StartsWithAny(url, { "http://", "https://", "file://" }); }

SPageLinkRights GetPageLinkRights(CFastString url, u32 kind)
{
    CFastString data;
    while (TakePostData(&url, &data)) {
    }
    NormalizeUrlString(url); // as it will be followed
    const bool isCommand = StartsWithAny(url, { "drovasphere://", "#" });
    const size_t colon = url.find_first_of(":/?#");
    const bool hasScheme = colon < url.size() && url[colon] == ':' && !(url[colon + 1] >= '0' && url[colon + 1] <= '9');
    const bool isOpen = !hasScheme || isCommand || StartsWithAny(url, { "http://", "https://" }) ||
                        (kind != kLinkOutside && IsPageMediaUrl(url));
    return { isOpen, isCommand || kind == kLinkOutside };
}

static const CGameDrovalinkEntry* FindEntry(const CGameDrovalinkPage& page, std::string_view name,
                                            bool hasPostData = false)
{
    const auto& entries = page.GetEntries();
    const auto found = std::find_if(entries.rbegin(), entries.rend(), [&](const CGameDrovalinkEntry* entry) {
        return EqualsNoCase(entry->Name, name) && (!hasPostData || entry->GetPostData());
    });
    return found != entries.rend() ? *found : nullptr;
}

// Values that are names of entries become what the user has put there.
static CFastString PutInEntries(const CGameDrovalinkPage& page, std::string_view url)
{
    CFastString text;
    for (size_t value; (value = url.find('=') + 1) != 0;) {
        const std::string_view name = url.substr(value, url.find('&', value) - value);
        const CGameDrovalinkEntry* const entry = FindEntry(page, name);
        text += url.substr(0, value);
        text += entry ? UrlEncode(entry->Value) : CFastString(name);
        url.remove_prefix(value + name.size());
    }
    return text += url;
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
    CFastString url = ToUtf8(clicked.Url), data;
    link.IsPost |= TakePostData(&url, &data);
    if (const CGameDrovalinkPage* const page = FindPageOf(clicked.Owner)) {
        link.PageContext = page->GetParams().HttpContext;
        url = PutInEntries(*page, url);
        if (!GetPageLinkRights(url, link.Kind).IsAllowed) return {};
        const CGameDrovalinkEntry* const entry = data.empty() ? nullptr : FindEntry(*page, data, true);
        const auto sent = entry ? entry->GetPostData() : CGameDrovalinkEntry::SPostData{ FromUtf8(data) };
        link.PostData = sent->Text;
        link.IsPostDataFile = sent->IsFile;
    }
    link.Url = FromUtf8(url);
    return link;
}
