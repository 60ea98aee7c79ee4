#pragma once

#include "core/gm/gm_box.h"
#include "plug/shading/decals/decal_placement.h"

#include <optional>

// What a decal looks like once its id has been looked up. There is none for an unknown id, nor for a cell that a byte
// cannot name.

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
    u8 Index;
    bool IsFlagged;
    CPlugTree* Tree; // where the model has a solid
};
std::optional<S3dDecal> Make3dDecal(const SDecalRef& decal);

GmBoxAligned GetDecalLocalBox(const SDecalRef& decal); // empty when the decal is neither

// The bitmap that shows the first sprite of a tree of the model's solid.
struct SDecalSprite {
    CPlugBitmap* Bitmap;
    CMwId Id;
};
std::optional<SDecalSprite> FindDecalSpriteBitmap(const CPlugDecalModel& model, CMwId treeId);

// A decal as a renderer takes it.
struct SDecalDrawItem {
    CPlugDecalModel* Model;
    float Size, Aspect; // the second is negative for a flagged one
    std::array<u8, 3> Direction;
    u8 Index;
    std::array<u16, 2> Uv;
    GmVec3 Position;
};
SDecalDrawItem PackDecalDrawItem(const S3dDecal& decal, const GmVec3& direction, const GmVec3& position,
                                 std::optional<GmVec2> uv);
SDecalDrawItem PackDecalDrawItem(const S3dDecal& decal, const GmIso4& location); // as editors place it
std::array<u16, 2> PackDecalUv(GmVec2 uv);
