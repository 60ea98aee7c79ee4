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

// Returns the picture as a TGA file, or as a DDS file, which is compressed and has smaller versions. Returns nothing if
// that fails.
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
// Returns nothing if the file of the skin is missing or damaged, or if the skin lacks one of the two pictures.
std::optional<SSkinContent> ReadSkin(CSystemPackDesc& skin, const CFastString& texture);

// Writes the skin with other pictures. A pack becomes an archive that contains the pack. Returns false if anything
// fails.
bool WriteSkin(const SSkinContent& former, CSystemFid& target, std::span<const SSkinPicture> pictures);
bool IsPack(CSystemFid& file); // returns true for a pack, to which the painter never saves

// Call this after the file of a skin has changed, so that it is read anew. The player's vehicles that had the former
// skin get the new one.
void OnSkinReplaced(CSystemFid& file);
