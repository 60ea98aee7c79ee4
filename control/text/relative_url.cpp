/*
 * Resolves "./" and "../" at the start of a link by shortening the base folder step by step, down
 * to its root at most.
 */
#include "control/text/relative_url.h"

#include "system/paths.h"

#include <algorithm>

// Returns the length of the part of an address that stands before its folders, such as "http://host/".
static size_t GetRootLength(std::string_view url)
{
    const size_t scheme = url.find("://");
    if (scheme == url.npos) return url.starts_with('/');
    return std::min(url.find('/', scheme + 3), url.size() - 1) + 1;
}

void ResolveRelativeUrl(std::string_view base, CFastString* link)
{
    const size_t root = GetRootLength(base);
    std::string_view folder = base, rest = *link;
    while (!base.empty()) {
        if (rest.starts_with("./"))
            rest.remove_prefix(2);
        else if (rest.starts_with("../")) {
            rest.remove_prefix(3);
            if (folder.size() <= root) continue;
            folder.remove_suffix(1);
            // The last slash has to go first, or `rfind` would find it again: "a/b/" becomes
            // "a/b", then "a/".
            folder = folder.substr(0, std::max(root, folder.rfind('/') + 1));
        } else
            break;
    }
    if (rest.size() != link->size()) *link = CFastString(folder) + CFastString(rest);
    NormalizeUrlString(*link);
}

void ResolveRelativeUrlWide(std::string_view base, CFastStringInt* link)
{
    if (base.empty() || link->size() <= 2 || !link->starts_with(u'.')) return;
    CFastString narrow = ToUtf8(*link);
    ResolveRelativeUrl(base, &narrow);
    *link = FromUtf8(narrow);
}
