#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

// Lets a grid choose the cards of its rows by the rows alone; null for what is none. The answer comes from nobody who
// may go: grids of copied cards can share their manager.
template <CFastString (*GetTypeName)(const CControlListItem* row)> void SetRowTypes(CGameControlGridCard& grid)
{
    struct CNamer : CMwNod {
        void NameType(CMwNod* nod, CFastString* name)
        {
            const bool isRow = nod && nod->IsKindOf(ClassIdOf<CControlListItem>);
            *name = GetTypeName(isRow ? static_cast<CControlListItem*>(nod) : nullptr);
        }
    };
    static const CMwNodRef<CNamer> s_Namer = new CNamer;
    if (CGameControlCardManager* const manager = grid.GetCardManager())
        manager->TypeNameCallback = { *s_Namer, &CNamer::NameType };
}
