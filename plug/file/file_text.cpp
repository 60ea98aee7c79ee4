/*
 * Reads text up to the first zero byte of a buffer, and writes it back without a zero at the end.
 */
#include "plug/file/file_text.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugFileText) = {
    .ClassId = 0x09041000,
    .Factory = MwNew<CPlugFileText>,
};

bool CPlugFileText::ReadFromBuffer(CClassicBuffer& buffer)
{
    const std::vector<u8> bytes = buffer.ReadRest();
    Text.assign(bytes.begin(), std::ranges::find(bytes, 0));
    return true;
}

bool CPlugFileText::WriteToBuffer(CClassicBuffer& buffer) { return buffer.WriteAll(Text.data(), u32(Text.size())); }
