#pragma once

#include "control/lists/list_item.h"
#include "game/cards/card.h"

// Shows the texts, numbers and nodes of a list item, or of the card's own data, which files of menus can hold.
class CGameControlCardGeneric : public CGameCardOf<CControlListItem> {
    MW_CLASS(CGameControlCardGeneric, CGameControlCard)

    CGameControlCardGeneric();
    void SetDisplayedNod(CMwNod* nod) override;
    void OnUseOwnDataChanged(bool usesOwnData) override; // the card's own data starts as a copy of the item, if any
    bool SetText(const CFastStringInt& text) override;
    CControlListItem& GetOwnData() const { return *m_OwnData; }

    u32 GetStateVersion(u32 classId) const override;
    bool ArchiveClassState(CClassicArchive& archive, u32 classId, u32 version) override;
    void ArchiveControlState(CClassicArchive& archive, u8* version) override;

    u32 Type = 0; // saved, but not used here

private:
    const CControlListItem* GetData() const { return UseOwnData ? m_OwnData.Get() : GetDisplayed(); }
    template <auto Field> const TFieldType<Field>& GetValue() const;
    template <auto Field> void SetValue(const TFieldType<Field>& value); // also changes the item that is shown
    template <auto Field> CMwNod* GetNode() const { return GetValue<Field>().Get(); }
    template <auto Field> void SetNode(CMwNod* nod) { SetValue<Field>(CMwNodRef<CMwNod>(nod)); }
    template <u32 Number> const CFastStringInt& GetText() const;
    void ArchiveOwnData(CClassicArchive& archive, u8 layout);

    const CMwNodRef<CControlListItem> m_OwnData;
    mutable CFastStringInt m_Texts[7]; // the shown texts; kept, so that unchanged ones need no new memory in each frame
};
