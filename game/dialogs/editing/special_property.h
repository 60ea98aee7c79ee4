#pragma once

#include "game/menus/menus_part.h"

class CGameCtnBlock;

// Edits the special property of a block: what happens to players who pass it. A block uses the property of its model,
// or has one of its own. The player edits a copy, which the block takes over with "OK".
class CSpecialPropertyDialog : public CGameMenusPart {
    MW_PART(CSpecialPropertyDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Block = {}, m_Default = {}, DialogEditBlockSpecialProperty_Property = {}; }

    // The block may also have no property.
    CGameCtnMenus::CAnswer DialogEditBlockSpecialProperty_Show(CGameCtnBlock& block);

private:
    template <bool IsCustom> void Edit();
    template <u32 Code> void End();
    CMwNodRef<CMwNod> GetOwn() const;
    void DialogEditBlockSpecialProperty_Bind(CMwNod& property, bool isReadOnly);
    CGameMenuFrame* FindFrame() const;

    CMwNodRef<CMwNod> DialogEditBlockSpecialProperty_Property; // the copy
    CMwNodRef<CMwNod> m_Default;
    CMwNodLink<CGameCtnBlock> m_Block;
    bool m_IsCustom = false;
};
