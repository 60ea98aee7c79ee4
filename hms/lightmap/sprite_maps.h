#pragma once

#include "core/gm/gm_box.h"
#include "hms/solid_vis_cst.h"

class CHmsLightMapReceivers;
class CPlugBitmap;

// Sprites, and boxes that are lit like sprites, share an atlas of their own for baked light. Fills `positions` with the
// places in the world where the texels of this atlas gather their light. The fourth value of a position is the size of
// a sprite, or the negative radius of a box. `inverseHalfExtents` gets the reciprocals of the half extents of the
// boxes. `boxes`, if given, gets the boxes themselves.
void BuildSpritePointMaps(SHmsAtlasSize atlas, const CHmsLightMapReceivers& receivers, CPlugBitmap& positions,
                          CPlugBitmap& inverseHalfExtents, std::vector<GmBoxAligned>* boxes = nullptr);
