#pragma once

#include "core/text/text.h"

// Paths are texts. Their separator is '\'; a folder's path ends with one, and a drive ends with the first ':'.

enum EPathFlag : u32 {
    kPathFolder = 0x01,     // ends with a separator
    kPathSeparators = 0x02, // may have separators, which otherwise become '_'
    kPathDrive = 0x04,      // the path may begin with a drive or a separator
    kPathClimbs = 0x08,     // keeps a ".." that leads above the start
    kPathQuestion = 0x10,   // '?' is allowed
    kPathNetwork = 0x20,    // keeps two separators at the start, which begin a path in the network
    kPathUrl = 0x40,        // encodes the path for a URL first
    kPathLong = 0x80,       // does not cut the path to the length that every operating system accepts
};

// Replaces illegal characters by '_' or removes them, and resolves "." and "..".
CFastStringInt PathSanitize(std::u16string_view path, u32 flags);
CFastStringInt PathCanonical(std::u16string_view path, bool isFolder = false);
// Removes `base` from the front of a path, and returns false if it is not there. `out` is canonical in both cases.
bool PathMakeRelative(std::u16string_view path, std::u16string_view base, CFastStringInt* out);

struct SPathParts {
    CFastStringInt Drive, Folder, Name;
    CFastStringInt Extensions;    // the end of the name, from its first '.' on
    CFastStringInt TypeExtension; // "Solid" of "Box.Solid.kvz"
};
SPathParts PathSplit(std::u16string_view path);
CFastStringInt PathGetFolder(std::u16string_view path); // the folder with its drive
CFastStringInt PathGetFileName(std::u16string_view path);
CFastStringInt PathGetFileNameNoExt(std::u16string_view path);
CFastStringInt PathGetLastExtension(std::u16string_view path); // returns the extension with its '.'
std::vector<CFastStringInt> PathSplitExtensions(std::u16string_view path);

CFastStringInt PathStripAllExtensions(std::u16string_view path);
// Removes only the extensions of the list, from its end: ".Solid.kvz" removes ".kvz", then ".Solid".
CFastStringInt PathStripExtensions(std::u16string_view path, std::string_view dottedList);
void PathRemoveLastExtension(CFastStringInt& path);
void PathEnsureExtension(CFastStringInt& path, std::string_view suffix);

CFastStringInt PathRemoveLastFolder(CFastStringInt& path); // returns what it took away
// takes the first part off the path and returns it; does nothing if the path has no separator
CFastStringInt PopFirstPathComponent(CFastStringInt& path);
// Steps over the components of a path. Returns false for the last one, which no separator follows.
bool NextPathComponent(std::u16string_view path, std::u16string_view* component, size_t* position);
struct SPathMatch {
    bool Matches, HasFirstEnded, HasSecondEnded;
};
// Compares the folders, not the file names.
SPathMatch PathComponentsMatch(std::u16string_view a, std::u16string_view b);

void PathAppendFolder(CFastStringInt& path, std::u16string_view folder);
void RemoveTrailingSeparators(CFastStringInt& path);

bool IsFolderPath(std::u16string_view path);
bool IsValidFileNameText(std::u16string_view text);
bool IsSingleName(std::u16string_view name);  // returns true for a name without any path
bool LeadsDown(std::u16string_view path);     // returns true for a relative path that never leads upwards
bool IsLegalPath(std::u16string_view path);   // returns true if the path has no forbidden character
bool IsKvzFileName(std::u16string_view path); // the name of a resource file, not of a pack
bool StringIntEndsWithNoCase(std::u16string_view text, std::string_view suffix);

struct SUrl {
    CFastString Scheme; // with its "://"
    CFastString Host;
    u32 Port = 0;
    CFastString Path;
};
bool NormalizeUrlString(CFastString& text);
SUrl UrlSplit(std::string_view url);
