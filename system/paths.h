#pragma once

#include "core/text/text.h"

// Paths are texts. Their separator is '\'; a folder's path ends with one, and a drive ends with the first ':'.

enum EPathFlag : u32 {
    kPathFolder = 0x01,     // the path is that of a folder: the result ends with a separator, unless it is empty
    kPathSeparators = 0x02, // the path may have separators, which otherwise become '_'
    kPathDrive = 0x04,      // the path may begin with a drive or a separator
    kPathClimbs = 0x08,     // keeps a ".." that leads above the start of a relative path
    kPathQuestion = 0x10,   // '?' is allowed
    kPathNetwork = 0x20,    // with kPathDrive, keeps two separators at the start, which begin a path in the network
    kPathUrl = 0x40,        // encodes the path for a URL first
    kPathLong = 0x80,       // does not cut the path to the length that every operating system accepts
};

// Replaces illegal characters by '_' or removes them, and resolves the folders "." and "..".
CFastStringInt PathSanitize(std::u16string_view path, u32 flags);
CFastStringInt PathCanonical(std::u16string_view path, bool isFolder = false);
// Removes `base` from the front of a path, and returns false if it is not there. `out` is canonical in both cases.
bool PathMakeRelative(std::u16string_view path, std::u16string_view base, CFastStringInt* out);

struct SPathParts {
    CFastStringInt Drive, Folder, Name;
    CFastStringInt Extensions;    // the end of the file name, from its first '.' on
    CFastStringInt TypeExtension; // "Solid" of "Box.Solid.kvz"
};
SPathParts PathSplit(std::u16string_view path);
CFastStringInt PathGetFolder(std::u16string_view path); // the folder with its drive
CFastStringInt PathGetFileName(std::u16string_view path);
CFastStringInt PathGetFileNameNoExt(std::u16string_view path);
CFastStringInt PathGetLastExtension(std::u16string_view path); // returns the extension with its '.'
std::vector<CFastStringInt> PathSplitExtensions(std::u16string_view path);

CFastStringInt PathStripAllExtensions(std::u16string_view path);
// Removes the extensions of the list one by one, the last one first, until the path does not end with the next: with
// ".Solid.kvz", "Box.Solid.kvz" becomes "Box", "Box.Item.kvz" becomes "Box.Item", and "Box.Solid" stays.
CFastStringInt PathStripExtensions(std::u16string_view path, std::string_view dottedList);
void PathRemoveLastExtension(CFastStringInt& path);
void PathEnsureExtension(CFastStringInt& path, std::string_view suffix);

// takes off and returns the last part, which may also be a file name
CFastStringInt PathRemoveLastFolder(CFastStringInt& path);
// Takes the first part off the path, and returns it with its separator. Returns an empty text if no separator follows
// the first part, and leaves the path as it was.
CFastStringInt PopFirstPathComponent(CFastStringInt& path);
// Gets the component at `position`, with its separator, and moves `position` behind it. Returns false for the last
// component, which has no separator, and is empty if the path ends with a separator.
bool NextPathComponent(std::u16string_view path, std::u16string_view* component, size_t* position);
struct SPathMatch {
    bool Matches, HasFirstEnded, HasSecondEnded;
};
// Compares the folders of two paths one by one, until one of the paths ends. File names do not count.
SPathMatch PathComponentsMatch(std::u16string_view a, std::u16string_view b);

void PathAppendFolder(CFastStringInt& path, std::u16string_view folder);
void RemoveTrailingSeparators(CFastStringInt& path);

bool IsFolderPath(std::u16string_view path);
bool IsValidFileNameText(std::u16string_view text);
bool IsSingleName(std::u16string_view name);      // returns true for a name without any path
bool LeadsDown(std::u16string_view path);         // returns true for a relative path that never leads upwards
bool HasOnlyLegalChars(std::u16string_view path); // the ':' of a drive is not legal
bool IsKvzFileName(std::u16string_view path);     // returns true for the names of resource files, but not of packs
bool StringIntEndsWithNoCase(std::u16string_view text, std::string_view suffix);

struct SUrl {
    CFastString SchemeWithSlashes; // with its "://"
    CFastString Host;
    u32 Port = 0;
    CFastString Path;
};
bool NormalizeUrlString(CFastString& text);
SUrl UrlSplit(std::string_view url);
// Returns `url` with small letters where case does not matter: in the scheme and host of a web address, and in the
// whole name of a file or page. The other parts of a web address, and all that follows a '?', may hold a password.
CFastString FoldUrl(std::string_view url);
inline bool IsSameUrl(std::string_view a, std::string_view b) { return FoldUrl(a) == FoldUrl(b); }
