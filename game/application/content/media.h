#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CSystemFid;
class CSystemPackDesc;

// The media that the user can choose from: avatars, and the music, images and sounds for menus and maps.

// ScanUserMedia fills the lists of music, images, sounds and skins anew. ScanAvatars fills the list of avatars anew.
void ScanUserMedia(CGameCtnApp& app);
void ScanAvatars(CGameCtnApp& app);

// A new file for one of the lists, with its content if that is known. The functions below return false if they do not
// take the file, and write the reason to `error` if there is one to tell. A file that is already in the list counts as
// taken only with `SucceedsIfListed`.
struct SNewMedia {
    CSystemFid& File;
    CSystemPackDesc* Desc = nullptr;
    bool SucceedsIfListed = false;
};
bool AddAvatar(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error, CSystemPackDesc** added = nullptr);
bool AddMusic(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);
bool AddImage(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);
bool AddSound(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);
bool AddMenuMusic(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);

// Returns the content of `file`. If a locator lies beside the file (a ".loc" file with a web address), the content gets
// this address. Returns null if `file` is itself the locator of a file that is here, because that file is used instead.
CSystemPackDesc* GetMediaPackDesc(CSystemFid& file, CSystemPackDesc* known = nullptr);
// Writes the web address of a content into a ".loc" file beside the content's own file, which may still be missing.
void SaveLocator(CSystemPackDesc& desc, const CFastString& url);
// Returns `named`, unless `url` is given and `named` is a loose file without a web address, such as the player's own.
// Such a file need not be the one at `url`, so another content of this name is returned, whose file comes from there.
CSystemPackDesc& PreferUrlToOwnFile(const CGameCtnApp& app, CSystemPackDesc& named, const CFastString& url);
bool IsLocatorOfPresentFile(const CSystemFid& file);

// Returns true for most extensions of pictures and films, such as ".png", and for that of ZIP archives.
bool IsMediaFileExtension(std::u16string_view extension);
bool IsZipExtension(std::u16string_view extension);
