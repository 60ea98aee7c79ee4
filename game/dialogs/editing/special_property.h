#pragma once

#include "game/menus/menus_part.h"

class CGameCtnBlock;

// What a block does to whoever drives over it: as its model says, or in its own way. The player edits a copy, which the
// block takes over with "OK".
class CSpecialPropertyDialog : public CGameMenusPart {
    MW_PART(CSpecialPropertyDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Block = {}, m_Default = {}, DialogEditBlockSpecialProperty_Property = {}; }

    CGameCtnMenus::CAnswer DialogEditBlockSpecialProperty_Show(CGameCtnBlock& block); // also for one without any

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
