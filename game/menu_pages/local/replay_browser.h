#pragma once

#include "game/files/game_fid.h"
#include "game/menus/menus_part.h"

class CGameControlCard;
class CGameControlGridCard;

// The page on which the player picks one or several replays from the folders of replays.
class CReplayBrowser : public CGameMenusPart {
    MW_PART(CReplayBrowser, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { MenuReplay_Clear(); }

    // If `hasFolderGrid` is false, the folders stand before the replays in the same grid.
    void MenuReplay_Open(bool isMultiple, bool hasFolderGrid);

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
    void ShowFolderOfFocusedReplay(CGameControlCard* card);
    void Enter(const CGameFid& folder);
    // Returns whether the player chooses a replay to race against, and not replays to watch.
    bool IsForOpponent() const { return Menus.CurrentPage == EMenuPage::LocalGames; }
    CGameControlGridCard* FindGrid(const char* name) const;

    bool MenuReplay_Flatten = false;
    CFastStringInt MenuReplay_CurPath; // the listed folder; after a replay has got the focus, the folder of that replay
    u32 MenuReplay_ReplaysCount = 0;
    // ReplayInfos: all replays and their folders; ReplayList: the listed replays; ReplayDirsList: the listed folders
    CGameFid::List ReplayInfos, ReplayList, ReplayDirsList;
    CFastStringInt m_Folder; // the path of the listed folder in the folder of replays
    bool m_IsMultiple = false, m_HasFolderGrid = false;
    CMwNodLink<CGameFid> m_Single; // the selected replay, where only one can be selected
};
