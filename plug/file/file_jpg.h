/*
 * Declares a kind of image that is read from JPEG files.
 */
#pragma once

#include "plug/file/file_img.h"

class CPlugFileJpg : public CPlugFileImg {
    MW_CLASS(CPlugFileJpg, CPlugFileImg)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
};
