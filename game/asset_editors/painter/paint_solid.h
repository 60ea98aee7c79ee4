#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <optional>

class CPlugBitmap;
class CPlugShader;
class CPlugSolid;
class CPlugTree;

// The painted parts of the model once more, spread out over its texture: whoever draws them draws just the texels that
// the model shows, and each vertex still knows its place on the model. The pointer then finds these parts alone.
CMwNodRef<CPlugSolid> BuildPaintSolid(CPlugTree& model, const CPlugBitmap& painted);

// The layer of the mesh that the bitmap lies on, or -1: the tree does not show it.
s32 FindPaintedLayer(const CPlugTree& tree, const CPlugBitmap& painted);

// Where a point of the surface lies on the bitmap. Point and normal are in the space of the model.
std::optional<GmVec2> FindPaintedUv(CPlugTree& tree, const CPlugBitmap& painted, GmVec3 point, GmVec3 normal);

// In all that is below.
void ReplaceTreeBitmap(CPlugTree& tree, const CPlugBitmap& former, CPlugBitmap& now);
void SetTreeShaders(CPlugTree& tree, CPlugShader* shader);
