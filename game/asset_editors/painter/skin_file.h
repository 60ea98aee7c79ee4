#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnArticle;
class CSystemFid;
class CSystemPackDesc;

// Where the skins of a vehicle lie, as seen from the user's folder.
CFastStringInt GetSkinFolder(const CGameCtnArticle& article);
// That one of this name has there, or would have: beside the other one.
CSystemFid* GetFileForSkin(const CGameCtnArticle& article, const CSystemPackDesc& other, CFastStringInt name);

// A picture as a file of a skin: a TGA file, or compressed and with smaller versions as a DDS file. Empty when that
// cannot be.
std::vector<u8> EncodeSkinPicture(const CPlugFileImg& picture, bool isDds);

// The name is that of the picture's file in the skin, whose kind may change.
struct SSkinPicture {
    CFastStringInt Name;
    std::vector<u8> Content;
};

// What a skin is made of. It outlasts the file, which may go while somebody paints it.
struct SSkinContent {
    std::vector<u8> Bytes; // of its archive or pack
    bool IsPack = false;
    CFastStringInt Texture, Icon; // what these pictures are called in it
};
std::optional<SSkinContent> ReadSkin(CSystemPackDesc& skin, const CFastString& texture); // nothing of a damaged one

// Writes the skin, but with other pictures. Of a pack it becomes an archive around that. The target stays as it was
// when anything fails.
bool WriteSkin(const SSkinContent& former, CSystemFid& target, std::span<const SSkinPicture> pictures);
bool IsPack(CSystemFid& file); // which nobody can change

// For whoever has written a skin over another one: it is read anew, and the player goes on driving with it.
void OnSkinReplaced(CSystemFid& file);
