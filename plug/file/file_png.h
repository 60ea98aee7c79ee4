/*
 * Declares a kind of image that is read from PNG files.
 */
#pragma once

#include "plug/file/file_img.h"

class CPlugFilePng : public CPlugFileImg {
    MW_CLASS(CPlugFilePng, CPlugFileImg)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
};
template <> inline constexpr u32 ClassIdOf<CPlugFilePng> = 0x09109000;
