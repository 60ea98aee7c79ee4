#pragma once

#include "plug/file/file_img.h"

class CPlugFileDds : public CPlugFileImg {
    MW_CLASS(CPlugFileDds, CPlugFileImg)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    bool WriteToBuffer(CClassicBuffer& buffer) override;
};
