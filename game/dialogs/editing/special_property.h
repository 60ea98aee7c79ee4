#pragma once

#include "game/menus/menus_part.h"

class CGameCtnBlock;

// Edits the special property of a block: the tag and the order of a waypoint, or what the block should do to
// characters, for example as a jump pad. A block uses the property of its model, or has one of its own. The player
// edits a copy, which the block takes over with "OK".
class CSpecialPropertyDialog : public CGameMenusPart {
    MW_PART(CSpecialPropertyDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Block = {}, m_Default = {}, DialogEditBlockSpecialProperty_Property = {}; }

    // Shows no dialog if the block has no property to edit.
    CGameCtnMenus::CAnswer DialogEditBlockSpecialProperty_Show(CGameCtnBlock& block);

private:
    template <bool IsCustom> void Edit();
    template <u32 Code> void StoreIfOkAndClose();
    CMwNodRef<CMwNod> GetOwnPropertyOfBlock() const;
    void DialogEditBlockSpecialProperty_Bind(CMwNod& property, bool isReadOnly);
    CGameMenuFrame* FindFrame() const;

    CMwNodRef<CMwNod> DialogEditBlockSpecialProperty_Property; // the copy of the property that the controls show
    CMwNodRef<CMwNod> m_Default;
    CMwNodLink<CGameCtnBlock> m_Block;
    bool m_IsCustomChosen = false;
};
