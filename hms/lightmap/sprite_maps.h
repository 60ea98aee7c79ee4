#pragma once

#include "core/gm/gm_box.h"
#include "hms/solid_vis_cst.h"

class CHmsLightMapReceivers;
class CPlugBitmap;

// Where in the world each texel of the sprites' atlas gathers its light. A sprite has its size as w; a box has its
// radius, below 0, and the reciprocals of its half extents in the second image. The boxes are listed too, if wanted.
void BuildSpritePointMaps(SHmsAtlasSize atlas, const CHmsLightMapReceivers& receivers, CPlugBitmap& positions,
                          CPlugBitmap& extents, std::vector<GmBoxAligned>* boxes = nullptr);
