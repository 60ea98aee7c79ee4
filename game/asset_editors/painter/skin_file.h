#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// Returns the folder for the skins of a vehicle or character, relative to the user's folder.
CFastStringInt GetSkinFolder(const CGameCtnArticle& article);
// Returns the file for a skin of this name, in the folder of the skin `sibling`, or in GetSkinFolder if `sibling` does
// not lie below it. The file need not exist.
CSystemFid* GetFileForSkin(const CGameCtnArticle& article, const CSystemPackDesc& sibling, CFastStringInt name);

// Returns the bytes of a TGA file with the picture, or with `isDds` those of a DDS file, which is compressed and has
// mipmaps. Returns no bytes if that fails.
std::vector<u8> EncodeSkinPicture(const CPlugFileImg& picture, bool isDds);

// A picture for a skin. It replaces the skin's picture called `Name`, also if that has another extension.
struct SSkinPicture {
    CFastStringInt Name;
    std::vector<u8> Content;
};

// The content of a skin. It is a copy, because the file may be removed while the skin is painted.
struct SSkinContent {
    std::vector<u8> Bytes; // the bytes of the skin's archive or pack
    bool IsPack = false;
    CFastStringInt Texture, Icon; // the names of these two pictures in the skin
};
// Returns nothing if the file of the skin is missing or damaged, or if the skin lacks its texture or its icon.
std::optional<SSkinContent> ReadSkin(CSystemPackDesc& skin, const CFastString& texture);

// Writes a ZIP archive with the files of the skin `former`, in which `pictures` replace the pictures of the same names.
// If `former` is a pack, the archive contains the whole pack as one file.
SResult WriteSkin(const SSkinContent& former, CSystemFid& target, std::span<const SSkinPicture> pictures);
bool IsPack(CSystemFid& file); // returns true for a pack, to which the painter never saves

// Call this after the file of a skin has changed, so that it is read anew. Vehicles for which the player has chosen
// this skin get its new version.
void OnSkinReplaced(CSystemFid& file);
