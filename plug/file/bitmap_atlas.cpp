/*
 * Stores named sprites and packs picture files into one shared image. The builder decodes every
 * file first, then searches for an image size in which PlaceSprites finds room for all, pastes the
 * pictures and only then touches the bitmap. Sprite indices equal file indices throughout.
 */
#include "plug/file/bitmap_atlas.h"

#include "core/archive.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_rect_pack_tree.h"
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_gen.h"
#include "system/archive_nod.h"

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
    // An unassigned name gives -1 even if the atlas has sprites without a name. Among equal names
    // the first wins.
    return id.IsAssigned() && found != Sprites.end() ? s32(found - Sprites.begin()) : -1;
}

GmRect CPlugBitmapAtlas::GetSpriteUVRect(const SSprite& sprite, GmVec2 imageSize)
{
    const float x = float(sprite.X), y = float(sprite.Y);
    // A sprite at x 8 with width 4 in an image 16 wide spans 0.5 to 0.75. The image size must not
    // be 0.
    return { x / imageSize.x, y / imageSize.y, (x + float(sprite.Width)) / imageSize.x,
             (y + float(sprite.Height)) / imageSize.y };
}

u32 CPlugBitmapAtlas::PickCell(CMwId group) const
{
    std::vector<u32> cells;
    for (u32 i = 0; i < Sprites.size(); ++i)
        if (group.IsAssigned() && Sprites[i].GroupId == group) cells.push_back(i);
    if (cells.size() > 1) return cells[size_t(GmRandInt(0, s32(cells.size()) - 1))];
    // An atlas without sprites also gives 0, so callers must check the index before using it.
    return cells.empty() ? 0 : cells[0];
}

static bool PlaceSprites(std::vector<CPlugBitmapAtlas::SSprite>& sprites, u32 width, u32 height)
{
    // Sorts pointers, which leaves the sprites themselves in file order. Areas 15, 48 and 16 are
    // placed as 48, 16, 15.
    std::vector<CPlugBitmapAtlas::SSprite*> largestFirst;
    for (auto& sprite : sprites) largestFirst.push_back(&sprite);
    std::ranges::stable_sort(largestFirst, std::greater(), [](auto* each) { return each->Width * each->Height; });
    SRectPackTree<u32> tree(width, height);
    return std::ranges::all_of(largestFirst, [&](auto* sprite) {
        const auto place = tree.Add(sprite->Width, sprite->Height);
        // A failed attempt leaves some positions written; the next attempt overwrites them.
        if (place) sprite->X = place->X, sprite->Y = place->Y;
        return place.has_value();
    });
}

bool BuildBitmapAtlasFromFiles(CPlugBitmap& bitmap, std::span<CSystemFid* const> files)
{
    const CMwNodRef<CPlugBitmapAtlas> atlas = new CPlugBitmapAtlas;
    std::vector<CPlugFileGen> pictures(files.size());
    for (size_t i = 0; i < files.size(); ++i) {
        const CMwNodRef<CPlugFileImg> image = files[i] ? LoadNodRefFromFid<CPlugFileImg>(*files[i]) : nullptr;
        if (!image || !DecodeToBgra(*image, pictures[i])) return false;
        // Cuts at the last dot, so "a.b.tga" becomes "a.b"; a name without a dot stays whole.
        const CMwId name(ToUtf8(files[i]->FileName.substr(0, files[i]->FileName.rfind(u'.'))));
        atlas->Sprites.push_back({ name, {}, 0, 0, image->Layout().Width, image->Layout().Height });
    }

    SPlugImgLayout layout = { EPlugImgFormat::Bgra, 4, 1, 1 };
    // Doubles the shorter side, or the width if both are equal: 1x1, 2x1, 2x2, 4x2. IsValid ends
    // the growth.
    while (!PlaceSprites(atlas->Sprites, layout.Width, layout.Height)) {
        (layout.Width > layout.Height ? layout.Height : layout.Width) *= 2;
        if (!layout.IsValid()) return false;
    }
    const CMwNodRef<CPlugFileGen> image = new CPlugFileGen(CPlugFileGen::kPlain, layout);
    for (size_t i = 0; i < files.size(); ++i) image->PasteAt(pictures[i], atlas->Sprites[i].X, atlas->Sprites[i].Y);
    // Nothing before this point changes the bitmap, so each failure above leaves it intact.
    bitmap.SetImage(image.Get());
    bitmap.Atlas = atlas;
    bitmap.Flags.IsImageFromFile = false;
    bitmap.SetChanged();
    return true;
}
