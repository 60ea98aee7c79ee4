#pragma once

#include "hms/lightmap/cache/cache.h"

// The light maps that a map carries in its own file, for machines that have not computed them: small and lossy.
struct SHmsLightMapCacheSmall {
    enum EDiffuseFormat : u32 { kJpeg = 2, kNormalisedWebP = 5 }; // other numbers mean JPEG too

    bool IsEmpty() const { return !Cache || Diffuse.empty() || Bump.empty(); }
    bool IsValid(const SHmsLightMapCacheKey& key, EHmsLightMapQuality quality, u64 solidTime,
                 const CHmsLightMapParam* param, CFastString* error = nullptr) const;
    bool CheckDiffuseFormat(CFastString* error = nullptr) const; // whether `Diffuse` has the present format and quality
    void Archive(CClassicArchive& archive);

    void Clear();
    void SetCache(CHmsLightMapCache* cache); // to be called before the images are set; null clears all

    // The setters and decoders of images return false on failure, for instance because there are no codecs
    // (SImageCodecHooks). A setter then leaves no bytes, and a decoder leaves the bitmap as it was.
    bool SetDiffuseWebP(const CPlugFileImg& image);
    bool SetBump(std::span<const CMwNodRef<CPlugBitmap>> targets, const CPlugFileImg& reference);
    bool SetBumpRatios(const CPlugFileImg* ratios); // takes what MakeBumpRatios returns
    bool SetSprite(const CPlugFileImg* hdrImage);   // `hdrImage` is null if the map has no sprites
    bool DecodeDiffuse(CPlugBitmap& bitmap) const;
    bool DecodeBump(CPlugBitmap& bitmap) const;
    bool DecodeSprite(CPlugBitmap& bitmap) const;

    CMwNodRef<CHmsLightMapCache> Cache;
    CFastBuffer<u8> Diffuse, Bump, Sprite;   // encoded images
    u32 DiffuseQuality = 0, BumpQuality = 0; // in percent
    EDiffuseFormat DiffuseFormat = kNormalisedWebP;
    SHmsAtlasSize DiffuseSize, BumpSize, SpriteSize;
    float SpriteScale = 0; // the sprites' colours were divided by this value
    bool IsFilled = false; // the program has set the content; false if it was only read from a file
    u32 ByteSize = 0;      // roughly the size in the file last read or written

private:
    void ReadOldUncompressed(CClassicArchive& archive, u32 version);
    void DoZlibPart(CClassicArchive& archive, u32 version);
    void DoSprite(CClassicArchive& archive);
};
