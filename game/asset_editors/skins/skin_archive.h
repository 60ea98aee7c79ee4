#pragma once

#include "plug/file/file_img.h"

// A skin that an artist still works on: a ZIP archive whose name begins with '#'. It contains the pictures as the
// artist's program saves them. For players, ExportSkinAsDds writes a copy, which the game loads faster.
bool IsSkinDraft(CSystemFid& skin);
bool HasTgaPictures(CSystemFid& draft);

// Writes "Red.zip" beside "#Red.zip", with textures instead of the pictures. What cannot become a texture is copied as
// it is. `shading` is multiplied into those textures that have its size and an alpha channel. If nothing was written,
// returns null, and an older "Red.zip" stays.
SMwNodResult<CSystemFid> ExportSkinAsDds(CSystemFid& draft, const CPlugFileImg* shading);
void MultiplyImage(CPlugFileImg& image, const CPlugFileImg& shading); // both images must be in Bgra, and of one size
