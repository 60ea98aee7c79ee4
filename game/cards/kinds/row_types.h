#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

// Makes a grid choose the type of card for each row by `GetTypeName`, which gets null for an object that is no row.
// `ShapeCard` is called for each new card. The callbacks belong to an object that is never released, because copies of
// the grid can share its card manager, and call them, too.
template <CFastString (*GetTypeName)(const CControlListItem* row), void (*ShapeCard)(CControlBase* card) = nullptr>
void SetRowTypes(CGameControlGridCard& grid)
{
    struct CNamer : CMwNod {
        void NameType(CMwNod* nod, CFastString* name) { *name = GetTypeName(NodAs<CControlListItem>(nod)); }
        void OnCardCreated(CControlBase* card) { ShapeCard(card); }
    };
    static const CMwNodRef<CNamer> s_Namer = new CNamer;
    CGameControlCardManager* const manager = grid.GetCardManager();
    if (!manager) return;
    manager->TypeNameCallback = { *s_Namer, &CNamer::NameType };
    if constexpr (ShapeCard != nullptr) manager->CardCreatedCallback = { *s_Namer, &CNamer::OnCardCreated };
}
