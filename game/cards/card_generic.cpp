/*
 * Lets a screen show a list item through generic numbered members, without a card class of its
 * own. Getters read from whatever GetData returns, while setters write to the card's own item and
 * also to the displayed one. When the card is switched to its own data, it first copies the values
 * on show. Files and saved states number their versions differently, but both are turned into a
 * layout number for ArchiveOwnData, which decides which fields are present.
 */
#include "game/cards/card_generic.h"

#include "core/chunk_rows.h"
#include "core/text/i18n.h"

#include <algorithm>

// clang-format off
#define ITEM_VALUE(name) VALUE(decltype(CControlListItem::name), name, \
    GET(GetValue<&CControlListItem::name>), SET(SetValue<&CControlListItem::name>))
#define ITEM_NODE(name) VALUE(CMwNod*, name, .Access = kReadWrite | kAdd | kRemove, \
    GET(GetNode<&CControlListItem::name>), SET(SetNode<&CControlListItem::name>))
// Read-only, because GetText returns a translated and filtered text instead of the stored one.
#define ITEM_TEXT(number) VALUE(CFastStringInt, StrInt##number, .Access = kRead, GET(GetText<number>))

// Chunks 0x001 to 0x005 are only read, each with the layout it was stored in. Writing uses 0x006
// with layout 4, which has all the fields.
MW_CLASS_TABLE(CGameControlCardGeneric) = {
    .ClassId = 0x030BD000,
    .Factory = MwNew<CGameControlCardGeneric>,
    .Members = {
        FIELD(Type),
        ITEM_VALUE(Str1), ITEM_VALUE(Str2), ITEM_VALUE(Str3), ITEM_VALUE(Str4), ITEM_VALUE(Str5), ITEM_VALUE(Str6),
        ITEM_VALUE(Str7),
        ITEM_TEXT(1), ITEM_TEXT(2), ITEM_TEXT(3), ITEM_TEXT(4), ITEM_TEXT(5), ITEM_TEXT(6), ITEM_TEXT(7),
        ITEM_VALUE(Nat1), ITEM_VALUE(Nat2), ITEM_VALUE(Nat3), ITEM_VALUE(Nat4), ITEM_VALUE(Nat5), ITEM_VALUE(Nat6),
        ITEM_VALUE(Real1), ITEM_VALUE(Real2), ITEM_VALUE(Real3),
        ITEM_NODE(Nod1), ITEM_NODE(Nod2), ITEM_NODE(Nod3),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Type)},
        {0x001, kReadOnly, RUNS(it.ArchiveOwnData(archive, 0))},
        {0x002, kReadOnly, RUNS(it.ArchiveOwnData(archive, 0))},
        {0x003, kReadOnly, RUNS(it.ArchiveOwnData(archive, 1))},
        {0x004, kReadOnly, RUNS(it.ArchiveOwnData(archive, 2))},
        {0x005, kReadOnly, RUNS(it.ArchiveOwnData(archive, 3))},
        {0x006, kSaved, RUNS(it.ArchiveOwnData(archive, 4))},
    },
};

// ITEM_CHILD(Entry, Str1) gives a control "EntryStr1" that shows the member Str1. Base is not a
// known kind, so those rows accept a control of any class. Some members have two rows, and a
// screen may use either control.
#define ITEM_CHILD(kind, member) {#kind #member, #member, SGameCardChild::AsItIs}
static constexpr SGameCardChild kGenericChilds[] = {
    ITEM_CHILD(Entry, Str1), ITEM_CHILD(Entry, Str2), ITEM_CHILD(Entry, Str3), ITEM_CHILD(Entry, Str4),
    ITEM_CHILD(Entry, Str5), ITEM_CHILD(Entry, Str6), ITEM_CHILD(Entry, Str7),
    ITEM_CHILD(Entry, StrInt1), ITEM_CHILD(Entry, StrInt2), ITEM_CHILD(Entry, StrInt3), ITEM_CHILD(Entry, StrInt4),
    ITEM_CHILD(Entry, StrInt5), ITEM_CHILD(Entry, StrInt6), ITEM_CHILD(Entry, StrInt7),
    ITEM_CHILD(Entry, Nat1), ITEM_CHILD(Entry, Nat2), ITEM_CHILD(Entry, Nat3), ITEM_CHILD(Entry, Nat4),
    ITEM_CHILD(Entry, Nat5), ITEM_CHILD(Entry, Nat6),
    ITEM_CHILD(Enum, Nat1), ITEM_CHILD(Enum, Nat2), ITEM_CHILD(Enum, Nat3), ITEM_CHILD(Enum, Nat4),
    ITEM_CHILD(Enum, Nat5), ITEM_CHILD(Enum, Nat6),
    ITEM_CHILD(Entry, Real1), ITEM_CHILD(Entry, Real2), ITEM_CHILD(Entry, Real3),
    ITEM_CHILD(Base, Real1), ITEM_CHILD(Base, Real2), ITEM_CHILD(Base, Real3),
    ITEM_CHILD(Base, Nod1), ITEM_CHILD(Base, Nod2), ITEM_CHILD(Base, Nod3),
};
// clang-format on

CGameControlCardGeneric::CGameControlCardGeneric() : CGameCardOf(kGenericChilds), m_OwnData(new CControlListItem) {}

void CGameControlCardGeneric::SetDisplayedNod(CMwNod* nod)
{
    const auto* const item = NodAs<CControlListItem>(nod);
    // Set before the base call, which hands ToolTip to the button. An object that is not a list
    // item leaves the text alone, since the base call ignores it as well.
    if (!IsDisplayed(nod) && (item || !nod)) ToolTip = item ? item->ToolTip : CFastStringInt();
    CGameControlCard::SetDisplayedNod(nod);
}

// The values of the shown item, or the card's own ones.

template <auto Field> const TFieldType<Field>& CGameControlCardGeneric::GetValue() const
{
    // Static, so that the returned reference stays valid when there is no data.
    static const TFieldType<Field> kNone{};
    const CControlListItem* const data = GetData();
    return data ? data->*Field : kNone;
}

template <auto Field> void CGameControlCardGeneric::SetValue(const TFieldType<Field>& value)
{
    // The card's own item gets the value even while another item is displayed.
    m_OwnData.Get()->*Field = value;
    if (CControlListItem* const row = GetDisplayed()) row->*Field = value;
}

template <u32 Number> const CFastStringInt& CGameControlCardGeneric::GetText() const
{
    // Number counts from 1 and the array from 0, so GetText<1> reads StrInt1.
    constexpr CFastStringInt CControlListItem::*kTexts[] = {
        &CControlListItem::StrInt1, &CControlListItem::StrInt2, &CControlListItem::StrInt3, &CControlListItem::StrInt4,
        &CControlListItem::StrInt5, &CControlListItem::StrInt6, &CControlListItem::StrInt7,
    };
    std::u16string_view text = GetValue<kTexts[Number - 1]>();
    if (const CControlListItem* data = GetData(); data && !data->NoTextTranslation)
        text = CClassicI18n::s_Instance.Translate(text);
    // The result is stored in the card because a reference is returned. The filter is skipped
    // while the stored text equals the translated one.
    CFastStringInt& shown = m_Texts[Number - 1];
    if (shown != text) shown = FilterText(text);
    return shown;
}

bool CGameControlCardGeneric::SetText(const CFastStringInt& text)
{
    // False means that nothing changed: the card does not use its own data, or it has this text
    // already.
    if (!UseOwnData || text == m_OwnData->StrInt1) return false;
    m_OwnData->StrInt1 = text;
    return true;
}

void CGameControlCardGeneric::OnUseOwnDataChanged(bool usesOwnData)
{
    if (!usesOwnData) return;
    using CItem = CControlListItem;
    // Without a displayed item, a new one supplies default values, so numbers and nodes left from
    // earlier use are reset.
    const CMwNodRef<CItem> shown = GetDisplayed() ? GetDisplayed() : new CItem;
    const auto take = [&](auto... fields) { ((m_OwnData.Get()->*fields = shown.Get()->*fields), ...); };
    take(&CItem::Nat1, &CItem::Nat2, &CItem::Nat3, &CItem::Nat4, &CItem::Nat5, &CItem::Nat6, &CItem::Real1,
         &CItem::Real2, &CItem::Real3, &CItem::Nod1, &CItem::Nod2, &CItem::Nod3);
    if (!GetDisplayed()) return; // a card that shows no item keeps its own texts
    take(&CItem::Str1, &CItem::Str2, &CItem::Str3, &CItem::Str4, &CItem::Str5, &CItem::Str6, &CItem::Str7,
         &CItem::StrInt1, &CItem::StrInt2, &CItem::StrInt3, &CItem::StrInt4, &CItem::StrInt5, &CItem::StrInt6,
         &CItem::StrInt7);
}

// The card's own data in files and in saved states.

void CGameControlCardGeneric::ArchiveOwnData(CClassicArchive& archive, u8 layout)
{
    // Layout 0 has no layout byte. For the others, reading replaces the argument with the stored
    // number, and the tests below go by that.
    if (layout > 0) DoFields(archive, layout);
    DoFields(archive, UseOwnData);
    // Nothing follows the flag when it is false, so reading and writing must both stop here.
    if (!UseOwnData) return;
    CControlListItem& data = *m_OwnData;
    DoFields(archive, data.Str1, data.Str2, data.Str3);
    // The order of the fields is the format. Layout 2, for example, has StrInt5 to StrInt7, but
    // neither Str4 to Str7 nor Nat4 to Nat6. Nodes are not stored in any layout.
    if (layout > 3) DoFields(archive, data.Str4, data.Str5, data.Str6, data.Str7);
    DoFields(archive, data.StrInt1, data.StrInt2, data.StrInt3, data.StrInt4);
    if (layout > 1) DoFields(archive, data.StrInt5, data.StrInt6, data.StrInt7);
    DoFields(archive, data.Nat1, data.Nat2, data.Nat3);
    if (layout > 2) DoFields(archive, data.Nat4, data.Nat5, data.Nat6);
    DoFields(archive, data.Real1, data.Real2, data.Real3);
}

u32 CGameControlCardGeneric::GetStateVersion(u32 classId) const
{
    // Must stay equal to kNewest in ArchiveClassState, which turns 7 into layout 4.
    return classId == ClassInfo.ClassId ? 7 : CGameControlCard::GetStateVersion(classId);
}

bool CGameControlCardGeneric::ArchiveClassState(CClassicArchive& archive, u32 classId, u32 version)
{
    if (classId != ClassInfo.ClassId) return CGameControlCard::ArchiveClassState(archive, classId, version);
    constexpr u32 kFirstWithLayout = 3, kNewest = 7;
    // Version 3 gives layout 0 and version 7 gives layout 4. Numbers outside this range are moved
    // to the nearer end.
    const u32 layout = std::clamp(version, kFirstWithLayout, kNewest) - kFirstWithLayout;
    // Version 2 has no data of the card here, so nothing may be read for it.
    if (version != 2) ArchiveOwnData(archive, u8(layout));
    return true;
}

void CGameControlCardGeneric::ArchiveControlState(CClassicArchive& archive, u8* version)
{
    constexpr u8 kFirstWithData = 2, kNewest = 5;
    if (archive.IsWriting) *version = kNewest;
    // The base class has a version number of its own, kept apart from that of this card.
    u8 ofControls = 1;
    CGameControlCard::ArchiveControlState(archive, &ofControls);
    // Version 2 gives layout 1 and version 5 gives layout 4. The result is never 0, so the layout
    // byte is always present here.
    if (*version >= kFirstWithData) ArchiveOwnData(archive, std::min(*version, kNewest) - kFirstWithData + 1);
}
