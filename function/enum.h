#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "curve/func.h"

struct SPlugSprite;

// Pictures for the values of an enumeration, which controls show: bitmaps, shadings or solids, or the cells of one
// picture.
class CFuncEnum : public CFunc {
    MW_CLASS(CFuncEnum, CFunc)

    static constexpr u32 kNoCell = 0xFFFFFFFF, kMaxCount = 0x10000;

    CMwId* GetIdPtr() override { return &Id; }
    void OnArchiveRead() override;

    void AddValue(CPlug* value); // nothing when their number is fixed
    void RemoveValue(u32 index); // only emptied when their number is fixed
    void SetWantedCount(u32 count);
    bool IsValueEmpty(u32 index) const { return index >= Values.size() || !Values[index]; }

    // Makes or changes a tree that shows a value. The sprite says how; which part of the texture is decided here: the
    // named picture of the value's atlas, else the value's cell, to which the sprite's own is added.
    bool CreateValueQuad(CMwNodRef<CPlugTree>* tree, u32 index, SPlugSprite sprite, CMwId spriteName = {}) const;

    CMwId Id;
    CMwId DefaultSpriteName; // with one, the pictures of an atlas keep their proportions; not in files
    CFastBuffer<CMwNodRef<CPlug>> Values;
    CFastArray<u32> ValuesAtlasYs; // the cell of each value
    u32 WantedCount = 0;           // 0: any number of values
    u32 AtlasX = 1, AtlasY = 1;    // cells in a row, and rows
    GmVec2 MinTexCoord, MaxTexCoord{ 1, 1 };
    GmVec2 TexSize; // in texels
    CMwNodRef<CMwRefBuffer> IconIndexs;

private:
    void SetAtlasX(u32 count);
    void SetAtlasY(u32 count);
    void ArchiveAll(CClassicArchive& archive);
    bool ChooseNamedPicture(CPlug* value, CMwId name, SPlugSprite* sprite) const;
    void ChooseCell(const CPlug* value, u32 index, SPlugSprite* sprite) const;
    void ForgetCells() { ValuesAtlasYs.assign(Values.size(), kNoCell); }
};
