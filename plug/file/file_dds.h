#pragma once

#include "plug/file/file_img.h"

#include <optional>

class CPlugFileDds : public CPlugFileImg {
    MW_CLASS(CPlugFileDds, CPlugFileImg)

    // Returns nothing if the file is no DDS picture that this class can read, or is shorter than its header says.
    static std::optional<SPlugImgLayout> ReadLayout(CClassicBuffer& file) { return ReadLayout(file, file.GetSize()); }
    static std::optional<SPlugImgLayout> ReadLayout(CClassicBuffer& head, u64 fileSize);
    static constexpr u32 kHeadSize = 128;
    static bool IsTruncated(std::span<const u8> file); // whether `file` may be the beginning of a longer one

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    bool WriteToBuffer(CClassicBuffer& buffer) override;
};
