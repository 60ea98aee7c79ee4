#pragma once

#include "core/buffer.h"
#include "core/gm_box.h"

#include <optional>

// How an object lies in the texture that holds the light baked for it.
struct SPlugPreLight {
    struct SRect {
        GmVec2 Min, Max;
        bool operator==(const SRect&) const = default;
    };

    float UnitsPerUv = 1; // metres that one unit of texture coordinates covers
    SRect Used, Reserved;
    u32 Width = 0, Height = 0; // in texels, for objects that have their own
    CFastBuffer<GmBoxAligned> Boxes;

    static void Archive(CClassicArchive& archive, std::optional<SPlugPreLight>* record);
};
