/*
 * Resolves the id of a decal to an atlas cell or a tree, and derives from it what drawing needs:
 * size, aspect, local box and packed form. MakeAtlasDecal handles models with DiffuseA and
 * Make3dDecal the others; GetDecalLocalBox picks between them. PackDecalDrawItem takes the result
 * of Make3dDecal, so a failed lookup has to be dealt with before packing.
 */
#include "plug/shading/decals/decal_shape.h"

#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

namespace {

// A plain cast would turn index 256 into 0 and show the wrong picture. A negative index, which
// stands for an unknown id, gives nothing as well.
std::optional<u8> AsByte(s32 index) { return index >= 0 && index <= 0xFF ? std::optional(u8(index)) : std::nullopt; }

std::optional<u8> FindCell(const CPlugBitmap* bitmap, CMwId id)
{
    return bitmap && bitmap->Atlas ? AsByte(bitmap->Atlas->FindSpriteIndex(id)) : std::nullopt;
}

std::optional<CPlugVisualSprite::SSprite> GetFirstSprite(const CPlugTree* tree)
{
    // A null tree, a tree without a visual and a visual of another kind all end up as null here,
    // so callers can pass the result of FindTreeById unchecked.
    const auto* sprites = tree ? dynamic_cast<const CPlugVisualSprite*>(tree->Visual.Get()) : nullptr;
    if (!sprites || sprites->GetOwnVertexCount() == 0) return std::nullopt;
    return sprites->GetSprite(0);
}

// Maps the range from 0 to 1 to integers up to `largest`. A half is rounded to the even neighbour.
u32 Quantize(float value, float largest) { return u32(std::nearbyint(ClampReal(value * largest, 0, largest))); }

} // namespace

std::optional<SAtlasDecal> MakeAtlasDecal(const SDecalRef& decal)
{
    const std::optional<u8> cell = decal.Model ? FindCell(decal.Model->DiffuseA.Get(), decal.Id) : std::nullopt;
    if (!cell) return std::nullopt;
    return SAtlasDecal{ decal.Model.Get(), decal.Size, decal.Opacity, *cell, decal.FlipU };
}

std::optional<S3dDecal> Make3dDecal(const SDecalRef& decal)
{
    CPlugDecalModel* const model = decal.Model.Get();
    if (!model) return std::nullopt;
    // A solid takes precedence over SpriteBitmap3d. Its sprite brings its own size, and the decal
    // scales it by x alone: 1.5 * 4 gives 6.
    if (model->Solid) {
        CPlugTree* const tree = model->Solid->FindTreeById(decal.Id);
        const auto sprite = GetFirstSprite(tree);
        const std::optional<u8> cell = sprite ? AsByte(sprite->CellIndex) : std::nullopt;
        if (!cell) return std::nullopt;
        return S3dDecal{ model, decal.Size.x * sprite->Size, sprite->XYRatio, *cell, true, tree };
    }
    if (!model->SpriteBitmap3d) return S3dDecal{ model, 0, 0, 0, true, nullptr };
    const std::optional<u8> cell = FindCell(model->SpriteBitmap3d.Get(), decal.Id);
    if (!cell) return std::nullopt;
    const CPlugBitmapAtlas::SSprite& sprite = model->SpriteBitmap3d->Atlas->Sprites[*cell];
    // A sprite 64 wide and 32 high has an aspect of 2. A height of 0 would divide by zero, so it
    // counts as square.
    const float aspect = sprite.Height ? float(sprite.Width) / float(sprite.Height) : 1;
    return S3dDecal{ model, decal.Size.x, aspect, *cell, sprite.Flags != 0, nullptr };
}

GmBoxAligned GetDecalLocalBox(const SDecalRef& decal)
{
    if (!decal.Model) return {};
    if (const CPlugBitmap* bitmap = decal.Model->DiffuseA.Get()) {
        const std::optional<SAtlasDecal> flat = MakeAtlasDecal(decal);
        if (!flat) return {};
        // The atlas can't be null here, because MakeAtlasDecal found a cell in it.
        const GmVec2 pivot = bitmap->Atlas->Sprites[flat->AtlasIndex].Pivot;
        // The origin is the pivot, not the middle of the picture: with a pivot.x of 1 and a width
        // of 4, the centre lies at x = -2.
        return { { (0.5f - pivot.x) * decal.Size.x, (pivot.y - 0.5f) * decal.Size.y, 0 }, flat->Size * 0.5f };
    }
    // Make3dDecal returns a decal of size 0 for such a model, which would become a box around one
    // point instead of an empty one.
    if (!decal.Model->Solid && !decal.Model->SpriteBitmap3d) return {};
    if (const std::optional<S3dDecal> sprite = Make3dDecal(decal)) {
        // The box reaches from -Size to 0 in z. The half width serves for both x and y.
        const float half = sprite->Size / 2;
        return { { 0, 0, -half }, { sprite->Aspect * half, sprite->Aspect * half, half } };
    }
    // Reached when there is no usable sprite, as for a tree with a mesh. The box keeps the tree's
    // extents, scaled by x, but is centred on the origin.
    const CPlugTree* body = decal.Model->Solid ? decal.Model->Solid->FindTreeById(decal.Id) : nullptr;
    return body && !body->BBox.IsEmpty() ? GmBoxAligned{ {}, body->BBox.HalfDiag * decal.Size.x } : GmBoxAligned();
}

std::optional<SDecalSprite> FindDecalSpriteBitmap(const CPlugDecalModel& model, CMwId treeId)
{
    const CPlugTree* tree = model.Solid ? model.Solid->FindTreeById(treeId) : nullptr;
    const auto sprite = GetFirstSprite(tree);
    // A sprite implies a tree, so the tree needs no check of its own.
    if (!sprite || !tree->GetShader()) return std::nullopt;
    for (const auto& sampler : tree->GetShader()->BitmapApply) {
        CPlugBitmap* const bitmap = sampler->Bitmap.Get();
        if (!bitmap || !bitmap->Atlas) continue;
        // The first bitmap with an atlas decides, even if the cell is not in it. The cast makes a
        // negative index huge, so one comparison covers both ends.
        if (u32(sprite->CellIndex) >= bitmap->Atlas->Sprites.size()) break;
        return SDecalSprite{ bitmap, bitmap->Atlas->Sprites[u32(sprite->CellIndex)].Id };
    }
    return std::nullopt;
}

std::array<u16, 2> PackDecalUv(GmVec2 uv) { return { u16(Quantize(uv.x, 0xFFFF)), u16(Quantize(uv.y, 0xFFFF)) }; }

SDecalDrawItem PackDecalDrawItem(const S3dDecal& decal, const GmVec3& direction, const GmVec3& position,
                                 std::optional<GmVec2> lightMapUv)
{
    // Maps -1 to 0 and 1 to 255. A 0 becomes 128.
    const auto byte = [](float component) { return u8(Quantize(component * 0.5f + 0.5f, 0xFF)); };
    // Without light map coordinates both are stored as 0xFFFF, the same as for a real position of
    // 1, 1.
    return { decal.Model,
             decal.Size,
             decal.NegatesAspect ? -decal.Aspect : decal.Aspect,
             { byte(direction.x), byte(direction.y), byte(direction.z) },
             decal.AtlasIndex,
             PackDecalUv(lightMapUv.value_or(GmVec2{ 1, 1 })),
             position };
}

SDecalDrawItem PackDecalDrawItem(const S3dDecal& decal, const GmIso4& location)
{
    // The direction is the third row of the rotation, reversed.
    const GmVec3 direction = { -location.RotL3C1, -location.RotL3C2, -location.RotL3C3 };
    return PackDecalDrawItem(decal, direction, location.Transl, std::nullopt);
}
