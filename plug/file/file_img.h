#pragma once

#include "plug/file/file.h"

// How an image stores its colours: component by component, or in blocks of 4 x 4 pixels.
enum class EPlugImgFormat : u32 {
    Bgra, // one byte for each component, in the order blue, green, red, alpha; an image with a single component is grey
    Bc1Dxt1,
    Bc2Dxt2Pm,
    Bc2Dxt3,
    Bc3Dxt4Pm,
    Bc3Dxt5,
    Rgba16,
    Rgba16F,
    Rgba32F,
    FileJpg,
    Bc4Ati1n,
    Bc5Ati2n,
    None,
};
u32 BytesPerBlockOrZero(EPlugImgFormat format); // 0 for a format without blocks

struct SPlugImgMip {
    u32 Width, Height, Depth;
    u32 Pitch, Rows;     // Pitch is the size of a row in bytes; a row is one of pixels or of blocks
    size_t OffsetInFace; // in bytes

    size_t Size() const { return size_t(Pitch) * Rows * Depth; }
};

// What an image is, without its pixels.
struct SPlugImgLayout {
    enum EShape : u32 { Plane = 1, Volume, Cube };

    EPlugImgFormat Format = EPlugImgFormat::None;
    u32 NbComp = 0;
    u32 Width = 0, Height = 0, Depth = 1;
    u32 MipCount = 1;
    EShape Shape = Plane;

    bool operator==(const SPlugImgLayout&) const = default;
    bool IsValid() const; // false if a size or a count is 0 or too large, as in a damaged file
    u32 FullMipCount() const;
    u32 FaceCount() const { return Shape == Cube ? 6 : 1; }
    std::vector<SPlugImgMip> MipsOfOneFace() const;
    size_t ByteCount() const;
};

// A picture, a volume or the six faces of a cube. An image may contain smaller versions of itself.
class CPlugFileImg : public CPlugFile {
    MW_CLASS(CPlugFileImg, CPlugFile)

    bool ReadFromBuffer(CClassicBuffer&) override { return false; } // kinds of files that can be read override this

    void SetPixels(const SPlugImgLayout& layout, std::vector<u8> pixels);
    // Sets the layout and removes the pixels. To be called if nothing needs the pixels any more, or if only a graphics
    // device has them.
    void SetLayoutAndDropPixels(const SPlugImgLayout& layout);
    bool IsInSystemMemory() const { return !m_Pixels.empty(); }
    const SPlugImgLayout& Layout() const { return m_Layout; }
    const std::vector<SPlugImgMip>& Mips() const { return m_Mips; }
    const std::vector<u8>& Pixels() const { return m_Pixels; } // face after face, each with all its levels
    u32 GetPixel(u32 x, u32 y, u32 level = 0) const;           // returns 0xAARRGGBB; only for Bgra images

    // For pictures in Bgra:
    void BuildMips(); // makes every smaller version, down to one pixel
    void DropLargestMips(u32 count);
    void Swizzle(std::string_view rgbaSources); // the new red, green, blue and alpha: "RG0B" moves blue to alpha
    void SetPixel(u32 x, u32 y, u32 argb);
    // Copies `source` into the largest level. Returns false if `source` does not fit, or is no Bgra image with pixels
    // in memory.
    bool PasteAt(const CPlugFileImg& source, u32 x, u32 y);

    void SwitchRowOrder();
    bool IsTopFirst = false;       // images from TGA and DDS files have the bottom row first
    CPlugBitmap* Bitmap = nullptr; // the last bitmap that took this image, or null

private:
    SPlugImgLayout m_Layout;
    std::vector<SPlugImgMip> m_Mips;
    std::vector<u8> m_Pixels;
};
