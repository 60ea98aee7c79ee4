#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <optional>

class CPlugBitmap;
class CPlugShader;
class CPlugSolid;
class CPlugTree;

// Builds a flat copy of those parts of the model that show the bitmap `painted`, spread out over this bitmap: drawing
// the copy draws just the texels that the model shows. Layer 1 of its texture coordinates holds the places of its
// vertices on the model. Also changes the model, so that the pointer finds only the copied parts.
CMwNodRef<CPlugSolid> BuildPaintSolid(CPlugTree& model, const CPlugBitmap& painted);

// Returns the layer of texture coordinates that the bitmap uses, or -1 if the tree does not show the bitmap.
s32 FindTexCoordLayer(const CPlugTree& tree, const CPlugBitmap& painted);

// Returns where a point of the surface lies on the bitmap. Point and normal are in the space of the model.
std::optional<GmVec2> FindPaintedUv(CPlugTree& tree, const CPlugBitmap& painted, GmVec3 point, GmVec3 normal);

// Replaces a bitmap in `tree` and in all trees below it.
void ReplaceTreeBitmap(CPlugTree& tree, const CPlugBitmap& former, CPlugBitmap& now);
// Sets the shader of each direct child of `tree`.
void SetChildShaders(CPlugTree& tree, CPlugShader* shader);
