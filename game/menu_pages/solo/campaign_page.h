#pragma once

#include "game/menu_pages/solo/map_window.h"
#include "game/menus/menus_part.h"

class CGameControlGridCard;

// The maps of a campaign, in groups of rising difficulty. The first click on an unlocked map selects it, the second one
// plays it.
class CCampaignPage : public CGameMenusPart {
    MW_PART(CCampaignPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;
    void OnScoresChanged() override { MenuCampaign_Update(); }

    enum class EForm : u32 { Solo, Coop, Group }; // decides where the way back leads, and what the page shows
    // The way back from the form Solo leads to the list of campaigns if `isFromList` is true, and to the main page if
    // not.
    void OpenCampaign(CGameCtnCampaign* campaign, EForm form, bool isFromList = false);
    void MenuCampaign_Show(EForm form);
    void MenuCampaign_RemoveMap(CGameCtnChallengeInfo& map);

private:
    static constexpr u32 kNoGroup = 0xFFFFFFFF;
    template <EForm Form> void ShowForm() { MenuCampaign_Show(Form); }
    template <u32 Group> void SelectGroup() { MenuSolo_SetMode(Group); }
    void ResetCampaignSelection();
    void MenuCampaign_Init();
    void MenuCampaign_Update();
    void MenuCampaign_OnBack();
    void MenuCampaign_OnMapClicked();
    void MenuCampaign_OnRankings();
    void MenuSolo_SetMode(u32 group);
    void MenuCampaign_SavePage() const;
    void MenuCampaign_LoadPage();
    void MenuCampaignChallenges_OnChallengeGridPrevPage() { TurnPage(false); }
    void MenuCampaignChallenges_OnChallengeGridNextPage() { TurnPage(true); }
    void MenuCampaignChallenges_OnToggleLadder();
    void MenuCampaignChallenges_OnChallengeCardRemovedConfirmed();

    void ShowGroups();
    void ShowMaps();
    void AddMap(CGameCtnChallengeInfo& map); // adds `map` to the selected group of the player's own campaign
    void UpdateCardOptions();
    void TurnPage(bool isForth);
    // Shows the present page. If `startPageOffset` is 1 or -1, the grid slides there from the next or the previous
    // page. If `startPageOffset` is 0, the present page appears at once, unless the grid is still sliding.
    void SlideToCurrentPage(s32 startPageOffset);
    void Mark(CGameCtnChallengeInfo* map);
    void Play(CGameCtnChallengeInfo& map);
    void AskToRemoveMap();

    CControlBase* Find(const char* control) const;
    CGameControlGridCard* FindGrid() const;
    bool IsShown() const;
    CGameCtnCampaign* GetCampaign() const;
    bool IsOwnCampaign() const;                                           // the player has put the campaign together
    const std::vector<CMwNodRef<CGameCtnChallengeInfo>>& GetMaps() const; // the maps of the selected group
    bool CanAddMap() const { return m_Group != kNoGroup && IsOwnCampaign(); }
    SMapWindow GetWindow() const;

    EForm m_Form = EForm::Solo;
    bool m_IsFromList = false;
    u32 m_Group = kNoGroup, m_Page = 0;
    CMwNodLink<CGameCtnChallengeInfo> m_Marked, m_Removed;
};
