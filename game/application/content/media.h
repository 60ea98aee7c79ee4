#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CSystemFid;
class CSystemPackDesc;

// The user's media: avatars, and the music, images and sounds for menus and maps.

// Scans the skins and music of every chapter, and all lists except that of the avatars.
void ScanUserMedia(CGameCtnApp& app);
void ScanAvatars(CGameCtnApp& app);

// A new file for one of the lists, with its content if that is known. The functions return false if they do not take
// it, with the reason in `error` if there is one to tell. A file that is already in the list counts as taken only with
// `IsAllowedTwice`.
struct SNewMedia {
    CSystemFid& File;
    CSystemPackDesc* Desc = nullptr;
    bool IsAllowedTwice = false;
};
bool AddAvatar(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error, CSystemPackDesc** added = nullptr);
bool AddMusic(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);
bool AddImage(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);
bool AddSound(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);
bool AddMenuMusic(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error);

// Returns the content of `file`, with the address that a locator beside it tells. Returns null for a locator whose own
// file is here, because that file is used instead.
CSystemPackDesc* GetMediaPackDesc(CSystemFid& file, CSystemPackDesc* known = nullptr);
// Writes the address into a locator, where the content's own file is or belongs.
void KeepAddress(CSystemPackDesc& desc, const CFastString& url);
// Returns `named`. If that is a file of the player's own, it returns another content of the same name, for the file at
// `url`.
CSystemPackDesc& GetThatOfAddress(const CGameCtnApp& app, CSystemPackDesc& named, const CFastString& url);
bool IsLocatorOfPresentFile(const CSystemFid& file);

// Which files choosers of skins offer, by their extension.
bool IsMediaFileExtension(std::u16string_view extension);
bool IsZipExtension(std::u16string_view extension);
