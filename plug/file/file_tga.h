#pragma once

#include "plug/file/file_img.h"

class CPlugFileTga : public CPlugFileImg {
    MW_CLASS(CPlugFileTga, CPlugFileImg)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    bool WriteToBuffer(CClassicBuffer& buffer) override; // writes the bottom row first
};
