#pragma once

#include "game/menus/menus_part.h"

class CGamePlayerInfo;

// The awards of a player, one at a time, in the frame "FrameOfficialTags" of a page. He says which of his own others
// see beside his name.
class COfficialTags : public CGameMenusPart {
    MW_PART(COfficialTags, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void OfficialTags_Bind(CControlBase* page, CGamePlayerInfo* player, bool isReadOnly);

private:
    u32 GetTagCount() const;
    void OfficialTags_ShowTag(const u32& index);
    void OfficialTags_AddToDisplayList();
    void OfficialTags_ClearDisplayList();
    bool IsAvailable() const;
    void SetAvailable(const bool& isAvailable);
    void KeepSelection(); // in the profile

    static constexpr u32 kMostShown = 3;
    CMwNodLink<CControlBase> m_Frame;
    CMwNodLink<CGamePlayerInfo> m_Player;
    bool m_IsReadOnly = true;
    u32 MenuProfile_TagsAdmin_CurTag = 0;
};
