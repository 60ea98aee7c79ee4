#pragma once

#include "core/gm/gm_2d.h"
#include "plug/geometry/tree.h"

// A flat picture, as menus and controls show it.
struct SPlugSprite {
    static constexpr float kDefaultSize = -1;
    GmVec2 GetSize() const; // returns `Size`, with 0.1 in place of kDefaultSize

    GmVec2 Size{ kDefaultSize, kDefaultSize };
    GmVec3 Position = {}; // where the middle of the picture is
    GmVec4 Color{ 1, 1, 1, 1 };
    float Skew = 0;

    // The part of the texture that is shown: this rectangle, or one cell of a grid over it, counted row by row.
    GmRect Texture{ 0, 0, 1, 1 };
    u32 Cell = 0, Columns = 0, Rows = 0;
    // in texture coordinates, added on each side of the cell; minus half a texel keeps out the neighbouring cells
    GmVec2 CellExtension = {};

    // How much of the shown part of the texture two opposite borders take together, in percent. If either number is
    // above 0, the picture is a frame of nine parts: the corners keep their size, the others stretch.
    u32 TextureBordersPercentX = 0, TextureBordersPercentY = 0;
    GmVec2 BorderSize = {}; // width of the left or right border, height of the top or bottom one

    u32 SlotInVisual = 0; // a visual can hold many sprites; those after this one are removed
    bool IsStatic = false;
    CPlugVisual* CustomVisual = nullptr; // if set, the tree shows this visual, whatever the fields above say
};

// Makes a tree that shows the sprite, or changes the tree that is there. `source` is an image, a bitmap, a shader or a
// material; null stands for the engine's default icon. If `source` is something else, or null while there is no default
// icon, replaces the tree by a hidden one and returns false. Also returns false if the slot is too high for the indices
// of a visual.
bool BuildSpriteTree(CMwNodRef<CPlugTree>* tree, CMwNod* source, const SPlugSprite& sprite);
