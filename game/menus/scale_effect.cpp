/*
 * Registers the fields of an effect under their names, lists which of them its chunks store, and
 * decides which controls may have the effect. Each of the twelve settings stands both among the
 * members and in one of the three chunks.
 */
#include "game/menus/scale_effect.h"

#include "core/chunk_rows.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameMenuScaleEffect) = {
    .ClassId = 0x03032000,
    .Factory = MwNew<CGameMenuScaleEffect>,
    .Members = {
        FIELD(LeftBorderScale),
        FIELD(RightBorderScale),
        FIELD(UpBorderScale),
        FIELD(DownBorderScale),
        FIELD(Shift),
        FIELD(Period),
        FIELD(MaxLetterScaling),
        FIELD(AllowDecalage),
        FIELD(AllowHideBeforeEffect),
        FIELD(IsHalf),
        FIELD(IsInverse),
        FIELD(ReCenter),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Period, it.LeftBorderScale, it.RightBorderScale, it.UpBorderScale, it.DownBorderScale,
            it.Shift, it.MaxLetterScaling, it.IsHalf, it.IsInverse)},
        {0x001, kSaved, STORES(it.AllowDecalage, it.AllowHideBeforeEffect)},
        {0x002, kSaved, STORES(it.ReCenter)},
    },
};
// clang-format on

bool CGameMenuScaleEffect::AcceptsControl(const CControlBase& control) const
{
    // One matching class is enough; a control of no class in this list is refused.
    constexpr u32 kTexts[] = { ClassIdOf<CControlLabel>, ClassIdOf<CControlButton>, ClassIdOf<CControlEntry> };
    return std::ranges::any_of(kTexts, [&](u32 classId) { return control.IsKindOf(classId); });
}
