/*
 * Reads and writes the lens effects of a camera and scatters sprites of dirt over its picture.
 * Files hold the generators but not the sprites: GenerateDirt makes those after a read, and has to
 * be called again when a generator or the atlas changes. Its random numbers start from a fixed
 * seed, so equal input gives equal sprites.
 */
#include "plug/shading/effects/lens.h"

#include "core/archive.h"
#include "core/gm/gm_random.h"
#include "core/log.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugFxLensDirtGen) = {
    .ClassId = 0x090CB000,
    .Members = {
        FIELD(AtlasId),
        FIELD(Count),
        FIELD(ScreenSizeYMin, .Min = 0, .Max = 1),
        FIELD(ScreenSizeYMax, .Min = 0, .Max = 1),
        FIELD(Intens_Min, .Min = 0, .Max = 1),
        FIELD(Intens_Max, .Min = 0, .Max = 1),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& dirt, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            dirt.AtlasId.Archive(archive);
            archive.DoNat32(&dirt.Count);
            archive.DoReal(&dirt.ScreenSizeYMin);
            archive.DoReal(&dirt.ScreenSizeYMax);
            archive.DoReal(&dirt.Intens_Min);
            archive.DoReal(&dirt.Intens_Max);
        }},
    },
};

MW_CLASS_TABLE(CPlugFxLensFlareArray) = {
    .ClassId = 0x090C1000,
    .Factory = MwNew<CPlugFxLensFlareArray>,
    .Chunks = {
        {0x000, kSaved, [](Self& lens, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&lens.Bitmap);
            archive.DoCount(&lens.Flares, 28);
            for (SPlugFxLensFlare& flare : lens.Flares) {
                flare.Id.Archive(archive);
                for (float& param : flare.Params) archive.DoReal(&param);
            }
        }},
        {0x001, kSaved | kSkippable, [](Self& lens, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoCount(&lens.DirtGens, 4);
            for (auto& dirt : lens.DirtGens) {
                // An entry can still be empty once the count is read. The object has to exist
                // before its values, which follow directly, can be read into it.
                if (!dirt) dirt = new CPlugFxLensDirtGen;
                dirt->Archive(archive); // the chunk holds the objects themselves, not references to them
            }
            // Version 0 ends here, and both parameters keep the values they had.
            if (version < 1) return;
            archive.DoReal(&lens.DirtParamA);
            archive.DoReal(&lens.DirtParamB);
        }},
    },
};
// clang-format on

void CPlugFxLensFlareArray::GenerateDirt()
{
    constexpr u32 kMaxCount = 65536; // the most sprites, for all generators together
    DirtSprites.clear();
    const CPlugBitmapAtlas* atlas = Bitmap ? Bitmap->Atlas.Get() : nullptr;
    if (!atlas) return;
    // One seed runs through all generators, so a new Count for one also changes the sprites of
    // those after it. A generator that is skipped draws nothing.
    u32 seed = 0;
    for (const auto& dirt : DirtGens) {
        if (atlas->FindSpriteIndex(dirt->AtlasId) < 0) continue;
        // The list never grows past the limit, so the subtraction can't wrap below zero. After
        // 60000 sprites, a generator that asks for 10000 gets 5536.
        const u32 count = std::min(dirt->Count, kMaxCount - u32(DirtSprites.size()));
        if (count < dirt->Count) Log("[Lens] Too many sprites of dirt: " + dirt->AtlasId.GetText());
        for (u32 i = 0; i < count; ++i) {
            SPlugFxLensDirtSprite sprite;
            sprite.AtlasId = dirt->AtlasId;
            // Each draw moves the seed on, so the order of the five draws is part of the result.
            sprite.X = GmRandRealSeeded(&seed, -1, 1);
            sprite.Y = GmRandRealSeeded(&seed, -1, 1);
            const float size = GmRandRealSeeded(&seed, dirt->ScreenSizeYMin, dirt->ScreenSizeYMax);
            const float angle = GmRandRealSeeded(&seed, -kPi, kPi);
            sprite.SinSize = size * std::sin(angle);
            sprite.CosSize = size * std::cos(angle);
            sprite.Intensity = GmRandRealSeeded(&seed, dirt->Intens_Min, dirt->Intens_Max);
            DirtSprites.push_back(sprite);
        }
    }
}
