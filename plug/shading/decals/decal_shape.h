#pragma once

#include "core/gm/gm_box.h"
#include "plug/shading/decals/decal_placement.h"

#include <optional>

// What decals look like once their ids have been looked up. MakeAtlasDecal and Make3dDecal return nothing for an
// unknown id, or for a cell of the atlas beyond 255. For a model with neither Solid nor SpriteBitmap3d, Make3dDecal
// returns a decal of size 0, whatever the id.

struct SAtlasDecal {
    CPlugDecalModel* Model;
    GmVec3 Size;
    float Opacity;
    u8 AtlasIndex;
    bool FlipU;
};
std::optional<SAtlasDecal> MakeAtlasDecal(const SDecalRef& decal);

struct S3dDecal {
    CPlugDecalModel* Model;
    float Size, Aspect;
    u8 AtlasIndex;
    bool NegatesAspect;
    CPlugTree* Tree; // null unless the model has a solid
};
std::optional<S3dDecal> Make3dDecal(const SDecalRef& decal);

GmBoxAligned GetDecalLocalBox(const SDecalRef& decal); // returns an empty box if there is nothing to show

// The picture on the first sprite of a tree in the model's solid: a bitmap, and the picture's id in the bitmap's atlas.
struct SDecalSprite {
    CPlugBitmap* Bitmap;
    CMwId Id;
};
std::optional<SDecalSprite> FindDecalSpriteBitmap(const CPlugDecalModel& model, CMwId treeId);

// A decal that is no flat picture, in a packed form. BuildDecalSprites makes sprites of those items whose model has a
// SpriteBitmap3d.
struct SDecalDrawItem {
    CPlugDecalModel* Model;
    float Size, Aspect; // Aspect is negative if S3dDecal::NegatesAspect is set
    std::array<u8, 3> Direction;
    u8 AtlasIndex;
    std::array<u16, 2> LightMapUv;
    GmVec3 Position;
};
SDecalDrawItem PackDecalDrawItem(const S3dDecal& decal, const GmVec3& direction, const GmVec3& position,
                                 std::optional<GmVec2> lightMapUv);
// Takes the direction and the position from `location`.
SDecalDrawItem PackDecalDrawItem(const S3dDecal& decal, const GmIso4& location);
std::array<u16, 2> PackDecalUv(GmVec2 uv);
