#pragma once

#include "control/lookup.h"
#include "game/cards/card_generic.h"
#include "tests/controls.h"

// A card as a screen has it, with these controls: "EntryName" is an entry, and so on.
template <class T = CGameControlCardGeneric> CMwNodRef<T> NewCard(std::initializer_list<const char*> childs)
{
    const CMwNodRef<T> card = CreateControl<T>();
    card->Id = CMwId("Card");
    for (const char* name : childs) {
        const u32 classId = SGameCardChild{ name }.GetClass();
        const CMwNodRef<CControlBase> child =
            classId == ClassIdOf<CControlBase> ? CreateControl<CTestControl>().Get() : CreateControl(classId).Get();
        child->Id = CMwId(name);
        if (!child->IsContainer()) child->SetSize({ 0.2f, 0.1f });
        card->AddControl(*child);
    }
    return card;
}

inline CFastStringInt TextOf(CControlBase& card, const char* entry)
{
    const auto* const found = FindNamed<CControlText>(&card, entry);
    return found ? found->GetText() : u"";
}
