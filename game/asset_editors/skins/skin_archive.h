#pragma once

#include "plug/file/file_img.h"

// A skin that an artist still works on: a zip archive whose name begins with '#'. Its pictures are as his program saves
// them. Players get a copy of it, which the game loads faster.
bool IsSkinDraft(CSystemFid& skin);
bool HasSkinSources(CSystemFid& draft); // those pictures

// Writes "Red.zip" beside "#Red.zip", with textures in the place of the pictures; what cannot be one is copied as it
// is. The shading is worked into the pictures of its size. Null when nothing was written: an older copy stays.
CSystemFid* ExportSkinAsDds(CSystemFid& draft, const CPlugFileImg* shading);
void MultiplyImage(CPlugFileImg& image, const CPlugFileImg& shading); // both in Bgra, and of one size
