#pragma once

#include "core/buffer.h"
#include "core/gm/gm_box.h"
#include "core/text/text.h"

#include <optional>

// How an object lies in the texture that holds the light baked for it.
struct SPlugPreLight {
    struct SRect {
        GmVec2 Min, Max;
        bool operator==(const SRect&) const = default;
    };

    float UnitsPerUv = 1; // metres that one unit of texture coordinates covers
    SRect FirstUvRect, SecondUvRect;
    // The size in texels of the object's block in the atlas for the baked light of sprites; 0 if the object has no such
    // block.
    u32 SpriteBlockWidth = 0, SpriteBlockHeight = 0;
    CFastBuffer<GmBoxAligned> BoxesLitAsSprites;

    // A visual with the layer of texture coordinates that the baked light uses.
    struct SGeom {
        const CPlugVisual* Visual;
        u32 UvLayer;
        GmIso4 Location;
    };
    // Computes the record from the triangles of all geometries. Returns false, and adds a text to `error`, if they have
    // no texture coordinates or cover nothing of the texture.
    bool SetUp(std::span<const SGeom> geoms, CFastString* error);

    static void Archive(CClassicArchive& archive, std::optional<SPlugPreLight>* record);
};
