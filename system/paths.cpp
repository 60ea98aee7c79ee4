/*
 * Cleans, splits and compares paths and web addresses as plain text, without looking at the disk.
 * PathSanitize is the core: it replaces illegal characters as its flags demand and leaves "." and
 * ".." to ResolveDots, and PathCanonical and PathMakeRelative build on it. PathSplit feeds the
 * functions that return a folder or a name. Folders end with a backslash throughout. Some
 * functions convert forward slashes themselves, but those that search for backslashes directly
 * need a path that was converted before.
 */
#include "system/paths.h"

#include "core/text/encode.h"
#include "core/text/format.h"
#include "platform/files.h"
#include "platform/text.h"

#include <algorithm>

namespace {

constexpr bool IsControl(char16_t c) { return c < 32 || c == 127; }
constexpr char16_t WithBackslash(char16_t c) { return c == '/' ? u'\\' : c; }

CFastStringInt WithBackslashes(std::u16string_view path)
{
    CFastStringInt out(path);
    std::ranges::replace(out, u'/', u'\\');
    return out;
}

// Returns the size of the path, not npos, if the name has no dot, so callers can pass the result
// straight to substr or resize. A dot in a folder does not count: "a.b\c" gives 5.
size_t LastDot(std::u16string_view path)
{
    const size_t dot = path.rfind(u'.');
    return dot == path.npos || path.find(u'\\', dot) != path.npos ? path.size() : dot;
}

CFastStringInt ResolveDots(std::u16string_view path, bool keepsClimbs)
{
    // Skips the drive and the backslashes behind it, so that no ".." can remove them. For "C:\A\"
    // the first component starts at 3, and `out` begins as "C:\".
    size_t at = path.find(u':') == path.npos ? 0 : path.find(u':') + 1;
    at = std::min(path.find_first_not_of(u'\\', at), path.size());
    const bool hasRoot = at != 0;
    CFastStringInt out(path.substr(0, at));
    int depth = 0;
    for (size_t end; (end = path.find(u'\\', at)) != path.npos; at = end + 1) {
        const std::u16string_view component = path.substr(at, end + 1 - at);
        if (component == u".\\") continue;
        if (component != u"..\\") {
            ++depth;
            out += component;
        } else if (--depth >= 0)
            PathRemoveLastFolder(out);
        else if (hasRoot)
            depth = 0; // nothing lies above the root
        else if (keepsClimbs)
            out += component;
    }
    // What follows the last backslash is taken as a file name and copied as it stands. A folder
    // therefore needs its final backslash before it gets here.
    return out += path.substr(at);
}

} // namespace

// Turns any text into a path that `flags` permit. Forbidden characters become "_" instead of
// vanishing, so names keep their length there. With kPathSeparators alone, "/Maps/A?.kvz" becomes
// "Maps\A_.kvz"; with no flags, "a/b" becomes "a_b".
CFastStringInt PathSanitize(std::u16string_view path, u32 flags)
{
    // The flag is taken out for the second pass, which would otherwise encode the text again
    // without end.
    if (flags & kPathUrl) return PathSanitize(WidenLatin1(UrlEncode(path)), flags & ~kPathUrl);
    // Control characters are removed first, because a ".." behind one would be overlooked below.
    if (std::ranges::any_of(path, IsControl)) {
        CFastStringInt clean(path);
        std::erase_if(clean, IsControl);
        return PathSanitize(clean, flags);
    }
    CFastStringInt out;
    out.reserve(path.size() + 1);
    int prefix = 2; // how many more characters may belong to a drive or a root, at the beginning of the path
    bool isAfterSeparator = true, hasDots = false;
    for (size_t i = 0; i < path.size(); ++i) {
        const char16_t c = WithBackslash(path[i]);
        const char16_t next = i + 1 < path.size() ? WithBackslash(path[i + 1]) : u'\0';
        // An ordinary character ends the prefix unless a colon follows it. In "C:\A" the colon is
        // still within the prefix and may stay as a drive, while in "AB:" the A ends it and the
        // colon becomes "_".
        if (c != '\\' && c != ':' && next != ':') prefix = 0;

        if (c == '\\') {
            // With kPathFolder, a separator at the very end stays even if separators are otherwise
            // forbidden.
            const bool isFinal = (flags & kPathFolder) && i + 1 == path.size();
            if ((prefix || out.empty()) && !(flags & kPathDrive))
                ; // drops a separator at the start, because the result is to be a path below a folder
            else if (!(flags & kPathSeparators) && !isFinal)
                out += u'_';
            else if (next != '\\' || (prefix && (flags & kPathNetwork)))
                out += c;
        } else if (c == ':')
            out += prefix && (flags & kPathDrive) ? c : u'_';
        else if (c == '?')
            out += flags & kPathQuestion ? c : u'_';
        else if (std::u16string_view(u"\"*<>|").find(c) != std::u16string_view::npos)
            out += u'_';
        else
            out += c;

        // This is a cheap hint that ResolveDots is worth calling. It may also be set for a name
        // such as "..a", which ResolveDots then copies unchanged.
        hasDots |= c == '.' && isAfterSeparator && (next == '.' || next == '\\' || (next == 0 && flags & kPathFolder));
        isAfterSeparator = c == '\\' && next != '\\';
        if (prefix) --prefix;
    }
    if (!(flags & kPathLong) && out.size() > kMaxPath) out.resize(kMaxPath);
    // The backslash must be added before ResolveDots runs, which would otherwise take a final ".."
    // for a file name.
    if ((flags & kPathFolder) && !out.empty() && out.back() != '\\') out += u'\\';
    return hasDots ? ResolveDots(out, flags & kPathClimbs) : out;
}

// Without kPathClimbs, a ".." at the start of a relative path is dropped: "..\A" becomes "A".
// Without kPathNetwork, a leading pair of backslashes shrinks to one.
CFastStringInt PathCanonical(std::u16string_view path, bool isFolder)
{
    const u32 flags = kPathSeparators | kPathDrive | kPathQuestion;
    return PathSanitize(path, isFolder ? flags | kPathFolder : flags);
}

// `base` must have backslashes and end with one, because it is compared as mere text: "C:\Map"
// would also match "C:\Maps\A" and leave "s\A". `out` is filled in both cases, with the whole
// cleaned path if the result is false.
bool PathMakeRelative(std::u16string_view path, std::u16string_view base, CFastStringInt* out)
{
    const CFastStringInt whole = WithBackslashes(path);
    const bool isBelow = EqualsNoCase(std::u16string_view(whole).substr(0, base.size()), base);
    *out = PathCanonical(std::u16string_view(whole).substr(isBelow ? base.size() : 0));
    return isBelow;
}

// Joining Drive, Folder, Name and Extensions gives the path again, with backslashes.
// "C:/Maps/Cup.Map.kvz" gives "C:", "\Maps\", "Cup" and ".Map.kvz", and the TypeExtension "Map".
// The name ends at its first dot, not at the last.
SPathParts PathSplit(std::u16string_view path)
{
    const CFastStringInt copy = WithBackslashes(path);
    std::u16string_view rest(copy);
    const auto takeUntil = [&rest](size_t end) { // takes the text up to `end`, with the character there
        // If the character was not found, nothing is taken, and the part stays empty.
        const std::u16string_view taken = rest.substr(0, end == rest.npos ? 0 : end + 1);
        rest.remove_prefix(taken.size());
        return CFastStringInt(taken);
    };
    SPathParts parts;
    parts.Drive = takeUntil(rest.find(u':'));
    parts.Folder = takeUntil(rest.rfind(u'\\') != rest.npos ? rest.rfind(u'\\') : rest.find(u':'));
    parts.Name = rest.substr(0, rest.find(u'.'));
    parts.Extensions = rest.substr(parts.Name.size());
    if (StringIntEndsWithNoCase(rest, ".kvz")) {
        const std::u16string_view others = rest.substr(0, rest.size() - 4);
        if (const size_t dot = others.rfind(u'.'); dot != others.npos) parts.TypeExtension = others.substr(dot + 1);
    }
    return parts;
}

CFastStringInt PathGetFolder(std::u16string_view path)
{
    const SPathParts parts = PathSplit(path);
    return parts.Drive + parts.Folder;
}

CFastStringInt PathGetFileName(std::u16string_view path)
{
    const SPathParts parts = PathSplit(path);
    return parts.Name + parts.Extensions;
}

CFastStringInt PathGetFileNameNoExt(std::u16string_view path) { return PathSplit(path).Name; }

// The result includes the dot, as in ".kvz", and is empty if the name has none.
CFastStringInt PathGetLastExtension(std::u16string_view path) { return CFastStringInt(path.substr(LastDot(path))); }

// The first part is the bare name, so the result has at least one element, even for an empty path.
// "Cup.Map.kvz" gives "Cup", "Map" and "kvz"; two dots in a row give an empty part.
std::vector<CFastStringInt> PathSplitExtensions(std::u16string_view path)
{
    const std::u16string_view name = path.substr(path.rfind(u'\\') + 1);
    std::vector<CFastStringInt> parts(1);
    for (char16_t c : name)
        if (c == '.')
            parts.emplace_back();
        else
            parts.back() += c;
    return parts;
}

CFastStringInt PathStripAllExtensions(std::u16string_view path)
{
    const SPathParts parts = PathSplit(path);
    return parts.Drive + parts.Folder + parts.Name;
}

// Works through `dottedList` from its end and stops at the first extension that does not match.
// With ".Map.kvz", both "Cup.Map.kvz" and "Cup.kvz" become "Cup", but "Cup.Map" stays. The list
// has to begin with a dot.
CFastStringInt PathStripExtensions(std::u16string_view path, std::string_view dottedList)
{
    CFastStringInt out(path);
    while (!dottedList.empty()) {
        const size_t dot = std::min(dottedList.rfind('.'), dottedList.size());
        if (!StringIntEndsWithNoCase(out, dottedList.substr(dot))) break;
        PathRemoveLastExtension(out);
        dottedList = dottedList.substr(0, dot);
    }
    return out;
}

void PathRemoveLastExtension(CFastStringInt& path) { path.resize(LastDot(path)); }

// No dot is inserted, so `suffix` has to bring its own.
void PathEnsureExtension(CFastStringInt& path, std::string_view suffix)
{
    if (!StringIntEndsWithNoCase(path, suffix)) path += Widen(suffix);
}

// Shortens `path` and returns what was cut off, with its backslashes: "A\B\" becomes "A\" and
// returns "B\". Without an earlier backslash, the whole path is removed. A file name at the end
// counts as the last component.
CFastStringInt PathRemoveLastFolder(CFastStringInt& path)
{
    const size_t nameEnd = path.find_last_not_of(u'\\');
    const size_t separator = nameEnd == path.npos ? path.npos : path.rfind(u'\\', nameEnd);
    CFastStringInt removed = path.substr(separator + 1);
    path.resize(separator == path.npos ? 0 : separator + 1);
    return removed;
}

// Returns an empty text and leaves `path` alone if no backslash is left, so repeated calls stop at
// the file name. For a network path, the search skips the leading pair, so the first component is
// "\\server\".
CFastStringInt PopFirstPathComponent(CFastStringInt& path)
{
    const size_t separator = path.find(u'\\', path.starts_with(u"\\\\") ? 2 : 0);
    if (separator == path.npos) return {};
    const size_t end = std::min(path.find_first_not_of(u'\\', separator), path.size());
    CFastStringInt component = path.substr(0, end);
    path.erase(0, end);
    return component;
}

// Start with `*position` at 0. "Maps\A.kvz" gives "Maps\" with true, then "A.kvz" with false, so
// the last component is set although the result is false. Extra backslashes are skipped and do not
// show up in a component.
bool NextPathComponent(std::u16string_view path, std::u16string_view* component, size_t* position)
{
    const size_t separator = path.find(u'\\', *position == 0 && path.starts_with(u"\\\\") ? 2 : *position);
    *component = path.substr(*position, separator == path.npos ? separator : separator + 1 - *position);
    *position = std::min(path.find_first_not_of(u'\\', std::min(separator, path.size())), path.size());
    return separator != path.npos;
}

// Compares the folders until one path has no more, and ignores file names: "Maps\A" matches
// "Maps\B". The second and third value tell whether `a` and `b` ended there, so "Maps\" against
// "Maps\My\A" gives true, true, false.
SPathMatch PathComponentsMatch(std::u16string_view a, std::u16string_view b)
{
    for (size_t atA = 0, atB = 0;;) {
        std::u16string_view componentA, componentB;
        const bool hasA = NextPathComponent(a, &componentA, &atA), hasB = NextPathComponent(b, &componentB, &atB);
        if (!hasA || !hasB) return { true, !hasA, !hasB };
        if (!EqualsNoCase(componentA, componentB)) return { false, false, false };
    }
}

// `path` must be empty or end with a backslash already, because none is put between the two.
void PathAppendFolder(CFastStringInt& path, std::u16string_view folder)
{
    path += folder;
    if (!folder.ends_with(u'\\')) path += u'\\';
}

// If there is nothing but separators, npos + 1 wraps to 0, and the path becomes empty.
void RemoveTrailingSeparators(CFastStringInt& path) { path.resize(path.find_last_not_of(u"\\/") + 1); }

// The empty path counts as a folder, but a lone backslash does not.
bool IsFolderPath(std::u16string_view path)
{
    return path.empty() || (path.size() >= 2 && path.ends_with(u'\\') && path.find(u'/') == path.npos);
}

// Looks at characters only, so it accepts "..", which IsSingleName refuses. In turn, IsSingleName
// accepts "a*b", which fails here.
bool IsValidFileNameText(std::u16string_view text) { return text.find_first_of(u"\"*/:<>?\\|") == text.npos; }

bool IsSingleName(std::u16string_view name)
{
    return !name.empty() && name != u"." && name != u".." && name.find_first_of(u"\\/:") == name.npos &&
           std::ranges::none_of(name, IsControl);
}

// Requires that each component is a single name, which rules out drives, "..", forward slashes and
// a backslash at the start or doubled. One at the end is fine, and the empty path passes.
bool LeadsDown(std::u16string_view path)
{
    while (!path.empty()) {
        const std::u16string_view name = path.substr(0, path.find(u'\\'));
        if (!IsSingleName(name)) return false;
        path.remove_prefix(std::min(name.size() + 1, path.size()));
    }
    return true;
}

// Both kinds of slashes pass, but the colon does not, so a path with a drive fails.
bool HasOnlyLegalChars(std::u16string_view path)
{
    return std::ranges::none_of(path, [](char16_t c) {
        return IsControl(c) || std::u16string_view(u"\"*:<>?|").find(c) != std::u16string_view::npos;
    });
}

bool IsKvzFileName(std::u16string_view path)
{
    return StringIntEndsWithNoCase(path, ".kvz") && !StringIntEndsWithNoCase(path, ".pack.kvz");
}

// The text must be longer than the suffix: ".kvz" alone does not count as ending with ".kvz",
// since no name would be left.
bool StringIntEndsWithNoCase(std::u16string_view text, std::string_view suffix)
{
    return text.size() > suffix.size() && EqualsNoCase(text.substr(text.size() - suffix.size()), WidenLatin1(suffix));
}

bool NormalizeUrlString(CFastString& text)
{
    if (text.empty()) return false;
    text = CFastString(Trim(text));
    std::erase_if(text, [](char c) { return c == '\r' || c == '\n'; });
    const size_t scheme = text.find("://");
    // The query behind the path may contain another address, whose "//" must stay.
    const CFastString query = text.substr(std::min(text.find_first_of("?#"), text.size()));
    text.resize(text.size() - query.size());
    Replace(text, "//", "/", scheme < text.size() ? u32(scheme + 3) : 0, kReplaceAll);
    text += query;
    return true;
}

SUrl UrlSplit(std::string_view url)
{
    CFastString clean(url);
    NormalizeUrlString(clean);
    const size_t scheme = clean.find("://");
    if (scheme == clean.npos) return {};
    SUrl out;
    out.SchemeWithSlashes = clean.substr(0, scheme + 3);
    const size_t path = std::min(clean.find_first_of("/\\?#", scheme + 3), clean.size());
    out.Host = clean.substr(scheme + 3, path - scheme - 3);
    out.Path = clean.substr(path);
    // The user's part goes before the port is searched, because it may contain a colon itself.
    // Without an "@", npos + 1 is 0, and nothing is erased.
    out.Host.erase(0, out.Host.rfind('@') + 1);
    // an IPv6 address has colons of its own, in brackets
    if (const size_t port = out.Host.find(':', out.Host.rfind(']') + 1); port != out.Host.npos) {
        ParseNatural(out.Host.substr(port + 1), &out.Port);
        out.Host.resize(port);
    }
    return out;
}

CFastString FoldUrl(std::string_view url)
{
    const std::string_view name = url.substr(0, url.find('?'));
    const size_t scheme = name.find("://");
    const bool isOnWeb = scheme != name.npos && !EqualsNoCase(name.substr(0, scheme), "file");
    const size_t end = isOnWeb ? std::min(name.find_first_of("/#", scheme + 3), name.size()) : name.size();
    return ToUtf8(FoldCase(FromUtf8(url.substr(0, end)))).append(url.substr(end));
}
