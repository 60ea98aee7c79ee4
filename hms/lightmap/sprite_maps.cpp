/*
 * Computes two textures that tell where in the world the texels of the sprite atlas gather their
 * light. For each receiver with pre-light data and a place in the atlas, the sprites in its
 * solid's tree and the boxes in its pre-light data are moved into the world and written into the
 * receiver's block of texels. Both textures are filled in memory through SMaps::Set, which keeps
 * them in step, and are handed to the bitmaps at the end.
 */
#include "hms/lightmap/sprite_maps.h"

#include "core/gm/gm_real.h"
#include "hms/corpus.h"
#include "hms/lightmap/receivers.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/light_map_uvs.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr u32 kLitBySphericalHarmonics = 3; // a value of RenderFlags2.Sprite
// Keeps the fourth value of a position away from 0, because its sign tells a sprite from a box.
constexpr float kSmallestSize = 1e-6f;
constexpr GmVec4 kNothing = { 0, 0, 0, -1e20f };

struct SMaps {
    // The texels for the sprites of one receiver, and for its boxes that are lit like sprites. They are filled row by
    // row. A sprite or box that finds no room gets no texel.
    struct SBlock {
        u32 x, y, Width, Height;
    };
    void Set(const SBlock& block, u32 index, const GmVec4& position, const GmVec3& reciprocals)
    {
        // The product is taken in 64 bits so that it cannot overflow. A block without width also
        // ends here, before the division by its width. In a block 4 wide, index 6 goes to column 2
        // of row 1.
        if (index >= u64(block.Width) * block.Height) return;
        const u32 x = block.x + index % block.Width, y = block.y + index / block.Width;
        // A block may reach past the edge of the atlas. Without this test, a texel too far to the
        // right would land in the next row.
        if (x >= Size.Width || y >= Size.Height) return;
        const size_t texel = size_t(y) * Size.Width + x;
        Positions[texel] = position;
        InverseHalfExtents[texel] = { FloatToHalf(reciprocals.x), FloatToHalf(reciprocals.y),
                                      FloatToHalf(reciprocals.z), 0 };
    }

    const SHmsAtlasSize Size;
    std::vector<GmVec4> Positions{ size_t(Size.Width) * Size.Height, kNothing };
    std::vector<std::array<u16, 4>> InverseHalfExtents{ Positions.size() };
};

// The bytes are copied as they are, so T must be as large as a pixel of `format`: 16 bytes for
// Rgba32F, 8 for Rgba16F.
template <class T>
void Show(CPlugBitmap& bitmap, SHmsAtlasSize size, EPlugImgFormat format, const std::vector<T>& texels)
{
    std::vector<u8> pixels(texels.size() * sizeof(T));
    if (!pixels.empty()) std::memcpy(pixels.data(), texels.data(), pixels.size());
    CPlugFileGen& image = bitmap.InitAsGenerated(size.Width, size.Height, format, 4);
    image.SetPixels(SPlugImgLayout(image.Layout()), std::move(pixels));
    bitmap.SetChanged();
}

// If the block is one texel wide, sets the x of the sprites' texture coordinates to 0. If it is one texel high, sets
// their y to 0.
void FlattenCoords(CPlugVisualSprite& sprites, const CPlugShader& shader, const SMaps::SBlock& block)
{
    const CPlugBitmapApply* const sampler = GetBakedLightSampler(shader);
    if (!sampler || u32(sampler->TexCoordIndex) >= kMaxTexCoordLayers) return;
    bool isChanged = false;
    for (GmVec2& uv : sprites.FindVertexData<GmVec2>(TexCoordUsage(u32(sampler->TexCoordIndex)))) {
        const GmVec2 flat = { block.Width == 1 ? 0 : uv.x, block.Height == 1 ? 0 : uv.y };
        isChanged |= flat != uv;
        uv = flat;
    }
    if (isChanged) sprites.MarkChanged();
}

void AddSprites(SMaps& maps, const SMaps::SBlock& block, const CHmsLightMapReceivers::SReceiver& receiver)
{
    // Counts on through the whole tree, so that the sprites of several visuals follow one another
    // in the block.
    u32 index = 0;
    CPlugTree* const root = receiver.Solid->GetTree();
    for (CPlugTree* node : root ? root->GetHierarchy() : std::vector<CPlugTree*>()) {
        auto* const sprites = dynamic_cast<CPlugVisualSprite*>(node->Visual.Get());
        const CPlugShader* const shader = node->GetShader();
        if (!sprites || !shader || shader->RenderFlags2.Sprite != kLitBySphericalHarmonics ||
            !shader->FindSampler("PreLightGenSH0"))
            continue;
        const GmIso4 location = node->GetLocationToAncestor().MultLeft(receiver.Corpus->Location);
        const CPlugSpriteParam& param = sprites->GetSpriteParam();
        const bool isUpright = param.GetFlags().UseGlobalDir && !param.GetFlags().RadiusInScreen;
        // The point of an upright sprite moves against GlobalDirection by half the pivot's y times
        // the size. With a pivot of 1 and a size of 2, the factor is -1.
        const GmVec3 down =
            GmVec3(param.GlobalDirection).MultMat3(location) * (isUpright ? -param.PivotPoint.y / 2 : 0);
        const auto positions = sprites->FindVertexData<GmVec3>(EPlugVertexUsage::Position);
        const auto sizes = sprites->FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
        for (u32 i = 0; i < std::min(positions.Count, sizes.Count); ++i) {
            const float size = std::max(sizes[i].x, kSmallestSize);
            const GmVec3 point = GmVec3(positions[i]).MultIso4(location) + down * size;
            maps.Set(block, index++, { point.x, point.y, point.z, size }, {});
        }
        FlattenCoords(*sprites, *shader, block);
    }
}

void AddBoxes(SMaps& maps, const SMaps::SBlock& block, const CHmsLightMapReceivers::SReceiver& receiver,
              std::vector<GmBoxAligned>* boxes)
{
    // The largest finite half float. It also serves as the reciprocal of an extent of 0, which
    // would otherwise be infinite.
    constexpr float kLargestHalf = 65504;
    for (u32 index = 0; GmBoxAligned box : receiver.PreLight->BoxesLitAsSprites) {
        // A box that is skipped below still uses up its index, so the later boxes keep the texels
        // that match their places in the list.
        const u32 place = index++;
        if (box.HalfDiag.x < 0) continue;
        box.Transform(receiver.Corpus->Location);
        const auto reciprocal = [](float extent) { return extent > 1 / kLargestHalf ? 1 / extent : kLargestHalf; };
        const GmVec3 &center = box.Center, &half = box.HalfDiag;
        maps.Set(block, place, { center.x, center.y, center.z, -std::max(Length(half), kSmallestSize) },
                 { reciprocal(half.x), reciprocal(half.y), reciprocal(half.z) });
        if (boxes) boxes->push_back(box);
    }
}

} // namespace

void BuildSpritePointMaps(SHmsAtlasSize atlas, const CHmsLightMapReceivers& receivers, CPlugBitmap& positions,
                          CPlugBitmap& inverseHalfExtents, std::vector<GmBoxAligned>* boxes)
{
    SMaps maps{ atlas };
    for (const auto& receiver : receivers) {
        const auto place = receiver.Constants->GetAllocTransform();
        if (!receiver.PreLight || !place) continue;
        // The offset points to the middle of the first texel: 16.5 / 256 in an atlas 256 wide
        // gives 16. Rounding removes small float errors, and the clamp keeps negative values out
        // of the conversion to u32. A result equal to the size is possible, and Set drops such
        // texels.
        const auto firstTexel = [](u32 size, float offset) {
            return u32(std::nearbyint(ClampReal(float(size) * offset - 0.5f, 0, float(size))));
        };
        const SMaps::SBlock block = { firstTexel(atlas.Width, place->Offset.x),
                                      firstTexel(atlas.Height, place->Offset.y), receiver.PreLight->SpriteBlockWidth,
                                      receiver.PreLight->SpriteBlockHeight };
        AddSprites(maps, block, receiver);
        AddBoxes(maps, block, receiver, boxes);
    }
    Show(positions, atlas, EPlugImgFormat::Rgba32F, maps.Positions);
    Show(inverseHalfExtents, atlas, EPlugImgFormat::Rgba16F, maps.InverseHalfExtents);
}
