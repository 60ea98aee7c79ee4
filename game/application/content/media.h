#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CSystemFid;
class CSystemPackDesc;

// The media of the user: pictures of himself, and what he hears and sees in menus and puts into maps.

void ScanUserMedia(CGameCtnApp& app); // all lists, and the skins and musics of every chapter
void ScanAvatars(CGameCtnApp& app);

// A file that has come, with its content if that is known. False, with the reason if there is one to tell, when it is
// not taken; a second time it is only taken if that is allowed.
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

// A locator beside the file tells the content's address. Null for one whose file is here: that one counts.
CSystemPackDesc* GetMediaPackDesc(CSystemFid& file, CSystemPackDesc* known = nullptr);
void KeepAddress(CSystemPackDesc& desc, const CFastString& url); // in a small file where its own is or belongs
// The same content, or one for what the address has where the player has a file of his own under that name.
CSystemPackDesc& GetThatOfAddress(const CGameCtnApp& app, CSystemPackDesc& named, const CFastString& url);
bool IsLocatorOfPresentFile(const CSystemFid& file);

// What choosers of skins offer, by the end of its name.
bool IsMediaFileExtension(std::u16string_view extension);
bool IsZipExtension(std::u16string_view extension);
