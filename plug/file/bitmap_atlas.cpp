#include "plug/file/bitmap_atlas.h"

#include "core/archive.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugBitmapAtlas) = {
    .ClassId = ClassIdOf<CPlugBitmapAtlas>,
    .Factory = MwNew<CPlugBitmapAtlas>,
    .Chunks = {
        {0x000, kSaved, [](Self& atlas, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoCount(&atlas.Sprites, 36);
            for (SSprite& sprite : atlas.Sprites) {
                sprite.Id.Archive(archive);
                sprite.GroupId.Archive(archive);
                for (u32* number : {&sprite.X, &sprite.Y, &sprite.Width, &sprite.Height}) archive.DoNat32(number);
                sprite.Pivot.Archive(archive);
                archive.DoNat32(&sprite.Flags);
            }
        }},
    },
};
// clang-format on

s32 CPlugBitmapAtlas::FindSpriteIndex(CMwId id) const
{
    const auto found = std::ranges::find(Sprites, id, &SSprite::Id);
    return id.IsAssigned() && found != Sprites.end() ? s32(found - Sprites.begin()) : -1;
}

GmRect CPlugBitmapAtlas::GetSpriteUVRect(const SSprite& sprite, GmVec2 imageSize)
{
    const float x = float(sprite.X), y = float(sprite.Y);
    return { x / imageSize.x, y / imageSize.y, (x + float(sprite.Width)) / imageSize.x,
             (y + float(sprite.Height)) / imageSize.y };
}
