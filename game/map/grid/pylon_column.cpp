#include "game/map/grid/pylon_column.h"

#include "game/map/blocks/block_info_kinds.h"

MW_CLASS_TABLE(CGameCtnPylonColumn) = { .ClassId = 0x0305A000, .Factory = MwNew<CGameCtnPylonColumn> };

// Slots of a pylon's model.
constexpr u32 kGroundBottom = 0, kGroundTop = 1; // a column of a single level only has kGroundTop
constexpr u32 kMiddleCount = 6, kAirTop = 6;     // in the air, slot i below 6 is a middle piece of 2^i levels

CGameCtnPylonColumn::CGameCtnPylonColumn(CGameCtnBlockInfoPylon& model, const GmNat3& bottom, u32 position, u32 height)
    : PylonBlockInfo(&model), Bottom(bottom), Position(position), Height(height)
{
    if (height == 0) return;
    if (height == 1) {
        AddPylonBlock(true, kGroundTop, 0);
        return;
    }
    AddPylonBlock(true, kGroundBottom, 0);
    AddPylonBlock(false, kAirTop, height - 1);
    for (u32 level = 1; level < height - 1;) {
        u32 slot = kMiddleCount;
        const auto fits = [&](u32 middle) {
            return 1u << middle <= height - 1 - level && model.VariantBaseAir->GetMobil(middle, 0);
        };
        while (slot > 0 && !fits(slot - 1)) --slot;
        if (slot == 0) break; // the model has no middle piece that is small enough
        AddPylonBlock(false, --slot, level);
        level += 1u << slot;
    }
}

void CGameCtnPylonColumn::AddPylonBlock(bool isGround, u32 slot, u32 level)
{
    const CGameCtnBlock::SPlace place{
        .Coord = { Bottom.x, Bottom.y + level, Bottom.z }, .Dir = Position, .MobilIndex = slot, .IsGround = isGround
    };
    PylonBlocks.emplace_back(new CGameCtnBlock(*PylonBlockInfo, place));
}
