#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "curve/func.h"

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

    CMwId Id;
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
    void ForgetCells() { ValuesAtlasYs.assign(Values.size(), kNoCell); }
};
