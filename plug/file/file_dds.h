#pragma once

#include "plug/file/file_img.h"

#include <optional>

class CPlugFileDds : public CPlugFileImg {
    MW_CLASS(CPlugFileDds, CPlugFileImg)

    // Nothing for what is no such picture, as far as its head and its size tell.
    static std::optional<SPlugImgLayout> ReadLayout(CClassicBuffer& file) { return ReadLayout(file, file.GetSize()); }
    static std::optional<SPlugImgLayout> ReadLayout(CClassicBuffer& head, u64 fileSize);
    static constexpr u32 kHeadSize = 128;
    static bool IsCutOff(std::span<const u8> file); // the beginning of one, as far as that tells

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    bool WriteToBuffer(CClassicBuffer& buffer) override;
};
