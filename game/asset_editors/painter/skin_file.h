#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CSystemFid;

// A picture as a file of a skin: a TGA file, or compressed and with smaller versions as a DDS file. Empty when that
// cannot be.
std::vector<u8> EncodeSkinPicture(const CPlugFileImg& picture, bool isDds);

// The name is that of the picture's file in the skin, whose kind may change.
struct SSkinPicture {
    CFastStringInt Name;
    std::vector<u8> Content;
};

// Writes a skin as the source has it, but with other pictures. Of a pack it becomes an archive around that. The target
// may be the source; it stays as it was when anything fails.
bool WriteSkin(CSystemFid& source, CSystemFid& target, std::span<const SSkinPicture> pictures);
bool IsPack(CSystemFid& file); // which nobody can change

// For whoever has written a skin over another one: it is read anew, and the player goes on driving with it.
void OnSkinReplaced(CSystemFid& file);
