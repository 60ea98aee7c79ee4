#pragma once

#include "plug/file/file_img.h"

class CPlugFileDds : public CPlugFileImg {
    MW_CLASS(CPlugFileDds, CPlugFileImg)

    static bool IsWhole(const CSystemFid& file); // as far as its head and its size tell

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    bool WriteToBuffer(CClassicBuffer& buffer) override;
};
