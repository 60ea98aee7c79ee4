#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

// A file that the master server wants this player to have, such as a picture, a sound or a pack. `Path` begins in the
// user's folder.
struct SGameCustomFile {
    CFastStringInt Path, ShownName;
    CFastString Url;
    SSha256 Checksum = {};
    bool IsSilent = false; // downloaded without progress dialog and error messages

    bool IsAcceptable() const; // false: the file must not be downloaded
};

// Custom files, and the files that a DrovaCode from the web names, are only downloaded if their names end like this.
inline std::vector<CFastString> g_DownloadExtensions = { ".jpg", ".jpeg", ".png", ".tga", ".dds", ".avi", ".bik",
                                                         ".wav", ".ogg",  ".mux", ".txt", ".zip", ".kvz" };

bool IsWebUrl(std::string_view url); // true for an address with http:// or https://
