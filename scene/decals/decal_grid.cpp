/*
 * Sorts decals into buckets by grid cell and by model or bitmap, then turns the buckets into
 * arrays or sprite visuals. SortIntoBuckets does the work that both builders share. Its buckets
 * hold pointers into the caller's lists, so these lists must stay alive and unchanged until a
 * builder returns. The results hold copies and do not need the lists afterwards.
 */
#include "scene/decals/decal_grid.h"

#include "core/gm/gm_by_axis.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/resource.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"

#include <algorithm>
#include <cfloat>
#include <map>
#include <unordered_map>

namespace {

// Keeps GetCell from dividing by a cell size that is zero or negative.
constexpr float kSmallestCell = 0.001f;

// The decals that share a cell and a model or bitmap. Buckets are in the order of their first decals.
template <class T> struct SBucket {
    GmNat3 Cell;
    CMwNod* Kind;
    std::vector<const T*> Decals;
    bool IsOf(const GmNat3& cell, const CMwNod* kind) const { return Cell == cell && Kind == kind; }
};

// Keeps the input order within a bucket. Three decals of kinds A, B and A in one cell give two
// buckets: A with the first and third decal, then B with the second.
template <class T, class F, class G>
std::vector<SBucket<T>> SortIntoBuckets(const SDecalLists<T>& lists, const SDecalGrid& grid, F getPosition, G getKind)
{
    std::vector<SBucket<T>> buckets;
    std::unordered_multimap<u64, size_t> places; // the indices of the buckets, by a hash that several buckets may share
    for (const std::span<const T> list : lists)
        for (const T& decal : list) {
            CMwNod* const kind = getKind(decal);
            // Decals without a model or bitmap are dropped here, so Kind is not null in a bucket.
            if (!kind) continue;
            const GmNat3 cell = grid.GetCell(getPosition(decal));
            // The shift binds tighter than the xor, so it applies to the pointer alone. Different
            // cells or kinds may share a hash. IsOf tells them apart, so a collision costs time
            // but does not mix buckets.
            const u64 hash =
                (cell.x + u64(cell.y) * 0x9E3779B1 + u64(cell.z) * 0x85EBCA77C2) ^ reinterpret_cast<u64>(kind) << 8;
            const auto [first, end] = places.equal_range(hash);
            auto found =
                std::find_if(first, end, [&](const auto& place) { return buckets[place.second].IsOf(cell, kind); });
            if (found == end) {
                // Stores the index that the push_back below will fill. A pointer would dangle when
                // the vector grows and moves its buckets.
                found = places.emplace(hash, buckets.size());
                buckets.push_back({ cell, kind, {} });
            }
            buckets[found->second].Decals.push_back(&decal);
        }
    return buckets;
}

CMwNodRef<CPlugMaterial> NewSpriteMaterial(CPlugBitmap& bitmap)
{
    CPlugResource* const resource = CPlugEngine::GetResource();
    if (resource && resource->MaterialTech3DecalSprite.Fid && resource->MaterialTech3DecalSprite_Diffuse.Fid &&
        bitmap.Fid) {
        CSystemFidParameters parameters;
        parameters.SetParam(
            CSystemFidParameters::SParam_Fid(*resource->MaterialTech3DecalSprite_Diffuse.Fid, bitmap.Fid));
        // Has to be in scope while the material loads, so that the bitmap's file takes the place
        // of the diffuse texture.
        const CSystemFidParameters::CPush push(parameters);
        if (const auto material = LoadNodRefFromFid<CPlugMaterial>(*resource->MaterialTech3DecalSprite.Fid))
            return material;
    }
    // Reached if the engine's files are not there, the bitmap has no file or the load yields
    // nothing. The shader then samples the bitmap directly.
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->BitmapApply.emplace_back(new CPlugBitmapApply)->Bitmap = &bitmap;
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
    material->AddShader(shader.Get());
    return material;
}

CPlugTree& NewTree(CPlugTree& parent)
{
    auto* const tree = new CPlugTree;
    tree->Flags.IsPickableVisual = tree->Flags.IsPickable = tree->Flags.IsCollidable = false;
    parent.AddChild(tree);
    return *tree;
}

// Both NewSprites and BuildDecalSprites ask here, so the limit of sprites per visual follows from
// the same flags that the visual gets.
CPlugSpriteParam::SFlags GetSpriteFlags(const CPlugBitmap& bitmap)
{
    CPlugSpriteParam::SFlags flags = bitmap.SpriteParam ? bitmap.SpriteParam->GetFlags() : CPlugSpriteParam::SFlags();
    flags.Usage = CPlugSpriteParam::Decal3d;
    return flags;
}

CMwNodRef<CPlugVisualSprite> NewSprites(CPlugBitmap& bitmap, std::span<const SDecalDrawItem* const> decals)
{
    const CMwNodRef<CPlugVisualSprite> sprites = new CPlugVisualSprite;
    if (bitmap.SpriteParam) sprites->GetSpriteParam().CopyFrom(*bitmap.SpriteParam);
    // Comes after the copy, which could otherwise overwrite the Decal3d usage.
    sprites->GetSpriteParam().SetFlags(GetSpriteFlags(bitmap));
    sprites->BitmapAtlas = &bitmap;
    sprites->SetIsGeometryStatic(true);
    sprites->SetVertexCount(u32(decals.size()));
    // Starts as an inverted box, so that the first sprite sets both corners. This needs at least
    // one decal, which the loop in BuildDecalSprites ensures.
    GmVec3 min{ FLT_MAX, FLT_MAX, FLT_MAX }, max = -min;
    float radius = 0;
    for (u32 i = 0; i < decals.size(); ++i) {
        const SDecalDrawItem& decal = *decals[i];
        const auto unit = [&decal](u32 axis) { return float(decal.Direction[axis]) / 0xFF; };
        sprites->SetSprite(i, { .Position = decal.Position,
                                .Size = decal.Size,
                                .Color = { unit(0), unit(1), unit(2), 1 },
                                .XYRatio = decal.Aspect,
                                .CellIndex = decal.AtlasIndex });
        sprites->SecondTexCoords.push_back(
            { float(decal.LightMapUv[0]) / 0xFFFF, float(decal.LightMapUv[1]) / 0xFFFF });
        min = Min(min, decal.Position);
        max = Max(max, decal.Position);
        // A Size of 2 gives a radius of 3 with an Aspect of 1.5, and of 2 with an Aspect of -0.5.
        // The largest radius widens the whole box.
        radius = std::max(radius, decal.Size * std::max(1.f, std::fabs(decal.Aspect)));
    }
    const GmVec3 margin{ radius, radius, radius };
    sprites->SetBBox(GmBoxAligned().SetMinMax(min - margin, max + margin));
    return sprites;
}

} // namespace

GmNat3 SDecalGrid::GetCell(const GmVec3& position) const
{
    const auto along = [&](u32 axis, u32 count) -> u32 {
        const float place = (position[axis] - Origin[axis]) / std::max(kSmallestCell, CellSize[axis]);
        // Catches what must not be cast to u32, including NaN, which fails both comparisons and
        // goes to cell 0. With the default grid, x = -600 gives -0.69 and cell 0, x = -700 gives
        // -1.47 and cell 15, and x = 0 gives cell 4. A count of 0 gives cell 0.
        if (!(place > -1 && place < float(count))) return place == place && count ? count - 1 : 0;
        return place < 0 ? 0 : std::min(u32(place), count - 1);
    };
    return { along(0, CellCountX), along(1, CellCountY), along(2, CellCountZ) };
}

GmBoxAligned SDecalGrid::GetCellBox(const GmNat3& cell) const
{
    return { Origin + Scaled(ToReals(cell) + GmVec3{ 0.5f, 0.5f, 0.5f }, CellSize), CellSize * 0.5f };
}

std::vector<CMwNodRef<CHmsDecalArray>> BuildDecalArrays(const SDecalLists<SPlugDecal2d>& lists, const SDecalGrid& grid)
{
    std::vector<CMwNodRef<CHmsDecalArray>> arrays;
    for (const SBucket<SPlugDecal2d>& bucket : SortIntoBuckets(
             lists, grid, [](const SPlugDecal2d& decal) { return decal.Location.Transl; },
             [](const SPlugDecal2d& decal) { return decal.Model; })) {
        CHmsDecalArray& array = *arrays.emplace_back(new CHmsDecalArray);
        array.Source = bucket.Kind;
        // The centre of the box is moved by the whole location, while HalfDiag stays in the
        // decal's own axes.
        for (const SPlugDecal2d* decal : bucket.Decals)
            array.Decals.PushFront({ decal->Location, GmVec3(decal->LocalBox.Center).MultIso4(decal->Location),
                                     decal->LocalBox.HalfDiag, decal->Opacity, decal->AtlasIndex, decal->FlipU });
    }
    return arrays;
}

std::vector<GmNat3> BuildDecalSprites(CPlugTree& root, const SDecalLists<SDecalDrawItem>& lists, const SDecalGrid& grid)
{
    root.DeleteChilds();
    std::vector<GmNat3> used;
    // Buckets of different bitmaps in one cell share the tree of the cell, and `materials` shares
    // one material per bitmap across the cells.
    std::map<std::array<u32, 3>, CPlugTree*> cells;
    std::map<const CMwNod*, CMwNodRef<CPlugMaterial>> materials;
    for (SBucket<SDecalDrawItem>& bucket : SortIntoBuckets(
             lists, grid, [](const SDecalDrawItem& decal) { return decal.Position; },
             [](const SDecalDrawItem& decal) { return decal.Model ? decal.Model->SpriteBitmap3d.Get() : nullptr; })) {
        auto& bitmap = static_cast<CPlugBitmap&>(*bucket.Kind);
        CPlugTree*& cell = cells[{ bucket.Cell.x, bucket.Cell.y, bucket.Cell.z }];
        if (!cell) {
            cell = &NewTree(root);
            used.push_back(bucket.Cell);
        }
        CMwNodRef<CPlugMaterial>& material = materials[&bitmap];
        if (!material) material = NewSpriteMaterial(bitmap);

        // With a limit of 0x10000, 100,000 sprites are split into visuals of 65,536 and 34,464.
        const size_t most = GetSpriteFlags(bitmap).RenderMode ? 0x4000 : 0x10000;
        std::span<const SDecalDrawItem*> rest = bucket.Decals;
        while (!rest.empty()) {
            const auto run = rest.first(std::min(most, rest.size()));
            rest = rest.subspan(run.size());
            // Sorts within one run only. Reversing a stable ascending sort also reverses equal
            // sizes: 1a, 2, 1b becomes 2, 1b, 1a.
            std::ranges::stable_sort(run, {}, [](const SDecalDrawItem* decal) { return decal->Size; });
            std::ranges::reverse(run);
            NewTree(*cell).SetVisual(NewSprites(bitmap, run).Get(), nullptr, material.Get());
        }
    }
    root.Flags.IsVisible = !root.GetChilds().empty();
    return used;
}
