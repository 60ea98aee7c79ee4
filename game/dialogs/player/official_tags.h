#pragma once

#include "game/menus/menus_part.h"

class CGamePlayerInfo;

// Shows the awards of a player, one at a time, in the frame "FrameOfficialTags" of a page. The players choose which of
// their own awards others see beside their name.
class COfficialTags : public CGameMenusPart {
    MW_PART(COfficialTags, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void OfficialTags_Bind(CControlBase* page, CGamePlayerInfo* player, bool isReadOnly);

private:
    u32 GetTagCount() const;
    void OfficialTags_ShowTag(const u32& index);
    void OfficialTags_AddToDisplayList();
    void OfficialTags_ClearDisplayList();
    bool IsShownTagAvailable() const;
    void SetShownTagAvailable(const bool& isAvailable);
    void KeepSelection(); // stores the choice in the profile

    static constexpr u32 kMaxTagsBesideName = 3;
    CMwNodLink<CControlBase> m_Frame;
    CMwNodLink<CGamePlayerInfo> m_Player;
    bool m_IsReadOnly = true;
    u32 MenuProfile_TagsAdmin_CurTag = 0;
};
