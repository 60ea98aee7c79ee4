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

// Returns the entry of `file` among the shared files. If a ".loc" file with a web address lies beside `file`, the entry
// gets this address. Returns null if `file` is itself such a ".loc" file, and the file that it belongs to is on this
// computer, because that file is used instead.
CSystemPackDesc* GetMediaPackDesc(CSystemFid& file, CSystemPackDesc* known = nullptr);
// Writes the web address of a content into a ".loc" file beside the content's own file, which may still be missing.
void SaveLocator(CSystemPackDesc& desc, const CFastString& url);
// Returns the content for a file that is wanted by its name and its web address. This is `named`, which has the name,
// unless `url` is given and `named` is a loose file on this computer without a web address. Such a file may be the
// player's own, and differ from the one at `url`. Then returns another content with the same name, whose file can be
// downloaded from `url`.
CSystemPackDesc& PreferUrlToOwnFile(const CGameCtnApp& app, CSystemPackDesc& named, const CFastString& url);
bool IsLocatorOfPresentFile(const CSystemFid& file);

// Returns true for most extensions of pictures and films, such as ".png", and for that of ZIP archives.
bool IsMediaFileExtension(std::u16string_view extension);
bool IsZipExtension(std::u16string_view extension);
