#include "game/map/grid/pylon_column.h"

#include "game/map/blocks/block_info_kinds.h"

MW_CLASS_TABLE(CGameCtnPylonColumn) = { .ClassId = 0x0305A000, .Factory = MwNew<CGameCtnPylonColumn> };

// Mobils in a pylon's variant for the ground: the lowest piece, and the whole of a pylon that has a single level.
constexpr u32 kGroundBottom = 0, kGroundTop = 1;
// Mobils in a pylon's variant for the air: middle pieces of 1, 2, 4, 8, 16 and 32 levels, then the highest piece.
constexpr u32 kMiddleCount = 6, kAirTop = 6;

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
        if (slot == 0) break; // the model has no middle piece that fits into the rest of the column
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
