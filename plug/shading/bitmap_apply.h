#pragma once

#include "plug/shading/bitmap_address.h"

// A texture of a surface, and how it is mixed with what lies below it.
class CPlugBitmapApply : public CPlugBitmapAddress {
    MW_CLASS(CPlugBitmapApply, CPlugBitmapAddress)

    enum ETextureOp : u32 { Replace, Modulate };

    ETextureOp TextureOp = Modulate;
    u32 TexArg = 0, TexOutput = 0;
};
