#pragma once

#include "core/text/text.h"
#include "plug/file/file.h"

// A file of text, byte for byte.
class CPlugFileText : public CPlugFile {
    MW_CLASS(CPlugFileText, CPlugFile)

    bool ReadFromBuffer(CClassicBuffer& buffer) override; // stops at the first zero byte
    bool WriteToBuffer(CClassicBuffer& buffer) override;

    CFastString Text;
};
