#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "curve/func.h"

struct SPlugSprite;

// The pictures that a control shows: one for each value of an enumeration, or for each state of a button. Each is a
// bitmap, a material, a solid, or a cell of a larger picture.
class CFuncEnum : public CFunc {
    MW_CLASS(CFuncEnum, CFunc)

    static constexpr u32 kNoRow = 0xFFFFFFFF, kMaxCount = 0x10000;

    CMwId* GetIdPtr() override { return &Id; }
    void OnArchiveRead() override;

    void AddValue(CPlug* value); // does nothing if WantedCount is set
    void RemoveValue(u32 index); // if WantedCount is set, this only empties the entry
    void SetWantedCount(u32 count);
    bool IsValueEmpty(u32 index) const { return index >= Values.size() || !Values[index]; }

    // Makes a tree that shows the picture of the value `index`, or changes the tree that is there. `sprite` gives the
    // size, colour and so on. If the value has an atlas with a picture named `spriteName`, this picture is shown.
    // Otherwise the picture is a cell of the value's texture: sprite.Cell, counted from the beginning of the value's
    // row. Returns false if nothing can be shown.
    bool CreateValueQuad(CMwNodRef<CPlugTree>* tree, u32 index, SPlugSprite sprite, CMwId spriteName = {}) const;

    CMwId Id;
    // The name of the atlas picture that CreateValueQuad shows if the caller names none. While it is set, atlas
    // pictures are not stretched to fill a square, but keep their proportions. Files do not hold the name.
    CMwId DefaultSpriteName;
    CFastBuffer<CMwNodRef<CPlug>> Values;
    CFastArray<u32> ValuesAtlasYs; // for each value, its row in the atlas; kNoRow if it has none
    u32 WantedCount = 0;           // 0: any number of values
    u32 AtlasX = 1, AtlasY = 1;    // the number of columns and of rows
    GmVec2 MinTexCoord, MaxTexCoord{ 1, 1 };
    GmVec2 TexSize; // the size of the texture in texels; not used for values that are bitmaps, whose size is known
    CMwNodRef<CMwRefBuffer> IconIndexs;

private:
    void SetAtlasX(u32 count);
    void SetAtlasY(u32 count);
    void ArchiveValuesAndAtlas(CClassicArchive& archive);
    bool ChooseNamedPicture(CPlug* value, CMwId name, SPlugSprite* sprite) const;
    void ChooseCellInRowOfValue(const CPlug* value, u32 valueIndex, SPlugSprite* sprite) const;
    void ClearAtlasRows() { ValuesAtlasYs.assign(Values.size(), kNoRow); }
};
