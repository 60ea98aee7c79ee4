#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

// Lets a grid choose the cards of its rows by the rows alone; null for what is none. Each new card may be shaped,
// whenever the grid makes it. The answers come from nobody who may go: grids of copied cards can share their manager.
template <CFastString (*GetTypeName)(const CControlListItem* row), void (*ShapeCard)(CControlBase* card) = nullptr>
void SetRowTypes(CGameControlGridCard& grid)
{
    struct CNamer : CMwNod {
        void NameType(CMwNod* nod, CFastString* name)
        {
            const bool isRow = nod && nod->IsKindOf(ClassIdOf<CControlListItem>);
            *name = GetTypeName(isRow ? static_cast<CControlListItem*>(nod) : nullptr);
        }
        void OnCardCreated(CControlBase* card) { ShapeCard(card); }
    };
    static const CMwNodRef<CNamer> s_Namer = new CNamer;
    CGameControlCardManager* const manager = grid.GetCardManager();
    if (!manager) return;
    manager->TypeNameCallback = { *s_Namer, &CNamer::NameType };
    if constexpr (ShapeCard != nullptr) manager->CardCreatedCallback = { *s_Namer, &CNamer::OnCardCreated };
}
