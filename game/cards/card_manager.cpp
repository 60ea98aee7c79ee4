/*
 * Makes cards for objects by copying a template. An object goes through TypeNameCallback, which
 * gives a name; the name is looked up in `DataTypes`; the type found then duplicates its template,
 * and CardCreatedCallback gets the copy before the caller does. A missing type or template ends
 * this path with null, so callers have to check what they get.
 */
#include "game/cards/card_manager.h"

#include "control/base.h"
#include "core/chunk_rows.h"
#include "core/members/member_tags.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameControlDataType) = {
    .ClassId = 0x0309C000,
    .Factory = MwNew<CGameControlDataType>,
    .Members = {
        FIELD(Name),
        NODE(CardTemplate, CControlBase),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.Name, it.CardTemplate)},
        {0x001, kSaved, RUNS(DoFields(archive, it.Name); archive.DoNat32Hex(&it.TypeValue); DoFields(archive, it.CardTemplate))},
    },
};

// Both chunks hold the same list, but only 0x001 is written, so 0x000 just keeps files with that
// chunk readable.
MW_CLASS_TABLE(CGameControlCardManager) = {
    .ClassId = 0x0309B000,
    .Factory = MwNew<CGameControlCardManager>,
    .Members = {
        NODE(DataTypes, CGameControlDataType, .Access = kReadWrite | kAdd | kRemove | kRefusesNull),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(archive.DoNodList(&it.DataTypes))},
        {0x001, kSaved, RUNS(archive.DoNodList(&it.DataTypes))},
    },
};
// clang-format on

CMwNodRef<CControlBase> CGameControlDataType::CreateCard(CMwNod* owner, std::string_view member) const
{
    const CMwNodRef<CSceneMobil> copy = CardTemplate ? CardTemplate->Duplicate() : nullptr;
    if (!copy) return nullptr;
    // The cast relies on a copy having the class of its template, which is a CControlBase.
    const CMwNodRef<CControlBase> card = static_cast<CControlBase*>(copy.Get());
    if (owner && !member.empty()) card->BindMember(owner, member);
    return card;
}

CGameControlDataType* CGameControlCardManager::GetDataType(u32 index) const
{
    return index < DataTypes.size() ? DataTypes[index].Get() : nullptr;
}

// Returns null if no type has this name. `DataTypes` can hold null entries, too, because files may store them.
CGameControlDataType* CGameControlCardManager::FindDataTypeByName(std::string_view name) const
{
    // The first match wins, so a later type with the same name is not found. Null entries are
    // skipped before their name is read.
    const auto found =
        std::ranges::find_if(DataTypes, [name](const auto& type) { return type && type->IsNamed(name); });
    return found != DataTypes.end() ? found->Get() : nullptr;
}

CGameControlDataType* CGameControlCardManager::FindDataTypeForNod(CMwNod* nod) const
{
    CFastString name;
    TypeNameCallback(nod, &name);
    // A name that no type has gives null, even with `UseFirstAsDefault`. The first type stands in
    // only if the callback leaves `name` empty.
    if (!name.empty()) return FindDataTypeByName(name);
    return UseFirstAsDefault ? GetDataType(0) : nullptr;
}

CMwNodRef<CControlBase> CGameControlCardManager::CreateCardFromDataType(const CGameControlDataType& type) const
{
    const CMwNodRef<CControlBase> card = type.CreateCard();
    CardCreatedCallback(card.Get());
    return card;
}

CMwNodRef<CControlBase> CGameControlCardManager::CreateCardByTypeName(std::string_view name) const
{
    const CGameControlDataType* const type = FindDataTypeByName(name);
    return type ? CreateCardFromDataType(*type) : nullptr;
}

CMwNodRef<CControlBase> CGameControlCardManager::CreateCardForNod(CMwNod* nodForType) const
{
    const CGameControlDataType* const type = FindDataTypeForNod(nodForType);
    return type ? CreateCardFromDataType(*type) : nullptr;
}
