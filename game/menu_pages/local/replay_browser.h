#pragma once

#include "game/files/game_fid.h"
#include "game/menus/menus_part.h"

class CGameControlCard;
class CGameControlGridCard;

// The page on which the player picks a replay, or several, from the folders of his replays.
class CReplayBrowser : public CGameMenusPart {
    MW_PART(CReplayBrowser, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { MenuReplay_Clear(); }

    void MenuReplay_Open(bool isMultiple, bool hasFolderGrid); // else the folders stand before the replays

private:
    void MenuReplayEditor();
    void MenuReplay_OnBack();
    void MenuReplay_OnRefresh();
    void MenuReplay_OnSelectDir();
    void MenuReplay_OnSelectReplay();
    void MenuReplay_OnOk();
    void MenuReplay_OnSelectAll();
    void MenuReplay_OnRollingDemo();
    void MenuReplay_FilterAndRedraw();
    void MenuReplay_OnPathUp();
    void MenuReplay_OnOpenInExplorer();
    void MenuReplay_Clear();

    void OnCardCreated(CControlBase* card);
    void OnReplayFocused(CGameControlCard* card);
    void Enter(const CGameFid& folder);
    bool IsForOpponent() const { return Menus.CurrentPage == EMenuPage::LocalGames; } // which asked for one
    CGameControlGridCard* FindGrid(const char* name) const;

    bool MenuReplay_Flatten = false;
    CFastStringInt MenuReplay_CurPath; // that of the replay which the player looks at
    u32 MenuReplay_ReplaysCount = 0;
    CGameFid::List ReplayInfos, ReplayList, ReplayDirsList; // all, and those of the folder
    CFastStringInt m_Folder;                                // that is listed
    bool m_IsMultiple = false, m_HasFolderGrid = false;
    CMwNodLink<CGameFid> m_Single; // that is marked, where only one may be
};
