/*
 * Keeps a list of pictures and builds a tree that shows one of them. Values and ValuesAtlasYs
 * belong together by index, but the list of rows may be shorter, and a value beyond its end has no
 * row. Loading fills the fields directly, so OnArchiveRead then brings the counts into range and
 * prepares the values. CreateValueQuad tries three ways in turn: it copies and scales a solid,
 * looks up an atlas picture by name, or picks a cell of a regular grid.
 */
#include "function/enum.h"

#include "core/archive.h"
#include "core/ref_buffer.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <algorithm>

// Prepares a shader for pictures on controls: they take no shadows, projectors or fog from the scene.
static void PrepareValue(CMwNod* value)
{
    auto* const shader = NodAs<CPlugShader>(value);
    if (!shader) return;
    shader->SetShadowRecvGroups(0);
    shader->RenderFlags.ProjectorReceiver = false;
    shader->RenderFlags.IsFogEyeZEnable = shader->RenderFlags.IsFogPlaneEnable = false;
}

// Sets one entry through the member table, so that a value assigned there is prepared like one
// that AddValue appends.
static void SetValueSlot(void* slot, CMwNod* value)
{
    MwSetCounted(slot, value);
    PrepareValue(value);
}

// clang-format off
MW_CLASS_TABLE(CFuncEnum) = {
    .ClassId = 0x0500E000,
    .Factory = MwNew<CFuncEnum>,
    .Members = {
        ROW(Values, ParamKind<decltype(Values)>, .Offset = offsetof(Self, Values), .Array = ArrayOps<decltype(Values)>,
            .Slot = {ClassIdOf<CPlug>, MwGetCounted, SetValueSlot}, .Access = kReadWrite | kAdd | kRemove,
            .ElementName = "Solid", ADD(AddValue), SUB(RemoveValue)),
        FIELD(WantedCount, SET(SetWantedCount)),
        FIELD(AtlasX, SET(SetAtlasX)),
        FIELD(AtlasY, SET(SetAtlasY)),
        FIELD(ValuesAtlasYs),
        FIELD(MinTexCoord),
        FIELD(MaxTexCoord),
        FIELD(TexSize),
        NODE(IconIndexs, CMwRefBuffer),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            archive.DoUnversionedNodList(&func.Values);
            // This layout has no rows. The call must follow the reading of the list, because it
            // makes one kNoRow for each value.
            func.ClearAtlasRows();
            func.WantedCount = 0;
        }},
        {0x001, kReadOnly, [](Self& func, CClassicArchive& archive) {
            archive.DoNat32(&func.WantedCount);
            archive.DoUnversionedNodList(&func.Values);
            func.ClearAtlasRows();
        }},
        {0x002, kReadOnly, [](Self& func, CClassicArchive& archive) { func.Id.Archive(archive); }},
        {0x003, kReadOnly, [](Self& func, CClassicArchive& archive) { archive.DoNat32(&func.AtlasX); }},
        {0x004, kReadOnly, [](Self& func, CClassicArchive& archive) { func.ArchiveValuesAndAtlas(archive); }},
        {0x005, kSaved, [](Self& func, CClassicArchive& archive) {
            // This layout is chunk 0x004 with the texture coordinates added at its end.
            func.ArchiveValuesAndAtlas(archive);
            func.MinTexCoord.Archive(archive);
            func.MaxTexCoord.Archive(archive);
        }},
        {0x006, kSaved, [](Self& func, CClassicArchive& archive) { archive.DoNodRef(&func.IconIndexs); }},
        {0x007, kSaved, [](Self& func, CClassicArchive& archive) { func.TexSize.Archive(archive); }},
    },
};
// clang-format on

void CFuncEnum::ArchiveValuesAndAtlas(CClassicArchive& archive)
{
    archive.DoNat32(&WantedCount);
    archive.DoUnversionedNodList(&Values);
    Id.Archive(archive);
    archive.DoNat32(&AtlasX);
    archive.DoNat32(&AtlasY);
    archive.DoArray(&ValuesAtlasYs);
}

void CFuncEnum::OnArchiveRead()
{
    // Passing the fields through their own setters turns a stored 0 into 1.
    SetAtlasX(AtlasX);
    SetAtlasY(AtlasY);
    // SetWantedCount would not do here: it ignores a count above kMaxCount, so the one just read
    // would stay.
    WantedCount = std::min(WantedCount, kMaxCount);
    for (const CMwNodRef<CPlug>& value : Values) PrepareValue(value.Nod());
}

void CFuncEnum::SetAtlasX(u32 count) { AtlasX = std::max(count, 1u); }
void CFuncEnum::SetAtlasY(u32 count) { AtlasY = std::max(count, 1u); }

void CFuncEnum::AddValue(CPlug* value)
{
    if (!value || WantedCount != 0) return;
    // Evens out the lists first, so that the new row gets the index of the new value. With three
    // values and one row, two kNoRow are added before both lists grow to four.
    ValuesAtlasYs.resize(Values.size(), kNoRow);
    Values.push_back(value);
    ValuesAtlasYs.push_back(kNoRow);
    PrepareValue(value);
}

void CFuncEnum::RemoveValue(u32 index)
{
    if (index >= Values.size()) return;
    if (WantedCount != 0) {
        // The entry stays, so that the values behind it keep their indexes and the list its wanted
        // length.
        Values[index] = nullptr;
        return;
    }
    Values.erase(Values.begin() + index);
    if (index < ValuesAtlasYs.size()) ValuesAtlasYs.erase(ValuesAtlasYs.begin() + index);
}

void CFuncEnum::SetWantedCount(u32 count)
{
    if (count > kMaxCount) return;
    WantedCount = count;
    // A count of 0 lifts the limit and leaves the lists as they are. Any other count cuts them or
    // fills them up with empty values without a row.
    if (count == 0) return;
    Values.resize(count);
    ValuesAtlasYs.resize(count, kNoRow);
}

static CMwNodRef<CPlugTree> CopyToSize(const CPlugSolid& solid, GmVec2 size)
{
    // The copy is what gets scaled, so the solid in Values keeps its size.
    const CMwNodRef<CPlugTree> tree = solid.GetTree() ? solid.GetTree()->DeepCopy() : new CPlugTree;
    tree->UpdateBBox();
    // The box gives half extents: a wanted size of 4 and a half extent of 1 give 4 / 2 = 2. A flat
    // extent gets the factor 1 instead of a division by zero.
    const auto scale = [](float wanted, float half) { return half > 0 ? wanted / (2 * half) : 1; };
    const GmVec3 scales = { scale(size.x, tree->BBox.HalfDiag.x), scale(size.y, tree->BBox.HalfDiag.y), 1 };
    // The scaling is applied after the tree's own location, so it acts along the axes of the
    // result even if the tree is rotated. The depth is not scaled.
    tree->SetLocation(tree->GetLocationToAncestor().MultLeft(GmIso4().SetDiagTrans(scales, {})));
    tree->UpdateOnlyThisBBox();
    return tree;
}

// A material stands for its shader, and the first sampler whose bitmap has an atlas wins.
static const CPlugBitmap* FindBitmapWithAtlas(CPlug* value)
{
    if (auto* const material = dynamic_cast<CPlugMaterial*>(value)) value = material->GetShader();
    if (const auto* const shader = dynamic_cast<CPlugShader*>(value))
        for (const CMwNodRef<CPlugBitmapApply>& sampler : shader->BitmapApply)
            if (sampler->Bitmap && sampler->Bitmap->Atlas) return sampler->Bitmap.Get();
    const auto* const bitmap = dynamic_cast<CPlugBitmap*>(value);
    return bitmap && bitmap->Atlas ? bitmap : nullptr;
}

static GmVec2 GetImageSize(const CPlugBitmap& bitmap)
{
    return bitmap.Image ? GmVec2{ float(bitmap.Image->Layout().Width), float(bitmap.Image->Layout().Height) }
                        : GmVec2();
}

bool CFuncEnum::ChooseNamedPicture(CPlug* value, CMwId name, SPlugSprite* sprite) const
{
    const CPlugBitmap* const bitmap = FindBitmapWithAtlas(value);
    // The default name replaces only a missing name. A given name that the atlas lacks yields -1,
    // and the caller falls back to a grid cell.
    const s32 index = bitmap ? bitmap->Atlas->FindSpriteIndex(name.IsAssigned() ? name : DefaultSpriteName) : -1;
    if (index < 0) return false;
    const CPlugBitmapAtlas::SSprite& picture = bitmap->Atlas->Sprites[u32(index)];
    const GmVec2 imageSize = GetImageSize(*bitmap);
    if (imageSize.x == 0 || imageSize.y == 0) return false;
    // The sprite is changed only from here on, after the last failure, because CreateValueQuad
    // goes on with the same sprite if this returns false.
    sprite->Texture = CPlugBitmapAtlas::GetSpriteUVRect(picture, imageSize);
    sprite->Columns = sprite->Rows = 0;
    if (DefaultSpriteName.IsAssigned() && picture.Height != 0) {
        const float ratio = float(picture.Width) / float(picture.Height);
        const auto [width, height] = sprite->GetSize();
        // The picture shrinks along one side to fit: in a size of 2 by 2, one of 4 by 1 texels
        // becomes 2 by 0.5, and one of 2 by 4 becomes 1 by 2.
        sprite->Size = ratio < 1 ? GmVec2{ width * ratio, height } : GmVec2{ width, height / ratio };
    }
    return true;
}

void CFuncEnum::ChooseCellInRowOfValue(const CPlug* value, u32 valueIndex, SPlugSprite* sprite) const
{
    if (valueIndex < ValuesAtlasYs.size() && ValuesAtlasYs[valueIndex] != kNoRow)
        sprite->Cell += ValuesAtlasYs[valueIndex] * AtlasX;
    sprite->Columns = AtlasX;
    sprite->Rows = AtlasY;
    sprite->Texture = { MinTexCoord.x, MinTexCoord.y, MaxTexCoord.x, MaxTexCoord.y };
    const auto* const bitmap = dynamic_cast<const CPlugBitmap*>(value);
    const auto [width, height] = bitmap ? GetImageSize(*bitmap) : TexSize;
    // The negative extension draws each edge in by half a texel, so that filtering does not mix in
    // the neighbouring cells. For a width of 8 it is -0.0625.
    sprite->CellExtension = width != 0 && height != 0 ? GmVec2{ -0.5f / width, -0.5f / height } : GmVec2();
}

bool CFuncEnum::CreateValueQuad(CMwNodRef<CPlugTree>* tree, u32 index, SPlugSprite sprite, CMwId spriteName) const
{
    CPlug* const value = IsValueEmpty(index) ? nullptr : Values[index].Get();
    if (const auto* const solid = dynamic_cast<CPlugSolid*>(value)) {
        *tree = CopyToSize(*solid, sprite.GetSize());
        return true;
    }
    const bool isNamed = ChooseNamedPicture(value, spriteName, &sprite);
    if (!isNamed) ChooseCellInRowOfValue(value, index, &sprite);
    if (!BuildSpriteTree(tree, value, sprite)) return false;
    const CPlugTree& quad = **tree;
    // A shader with a second set of texture coordinates gets a copy of the first, so the picture
    // is also right if its bitmap uses that set. A quad that already has two layers gets no more.
    if (isNamed && quad.GetShader() && quad.GetShader()->GetTexCoordCount() > 1 &&
        quad.Visual->GetTexCoordLayerCount() == 1)
        quad.Visual->AddTransformedTexCoordLayer(1, 1, 0, 0);
    return true;
}
