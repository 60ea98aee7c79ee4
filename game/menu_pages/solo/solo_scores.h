#pragma once

#include "control/lists/list_item.h"
#include "game/application/flow.h"
#include "game/dialogs/player/zone_grid.h"

// What stands beside campaigns: how the player ranks by his medals and by his skill points, in his zones and among his
// friends; and on which maps others are best.
class CSoloScores : public CGameMenusPart {
    MW_PART(CSoloScores, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;
    void OnScoresChanged() override;

    void MenuSolo_InitScores(CGameMenuFrame* page);
    void MenuSolo_UpdateScoreFrames(bool showsLadders); // which take the place of maps
    void ToggleLadder(bool showsLadders);               // medals or skill points

    // That the player wants to beat, with the map that he has chosen.
    struct SAchievement {
        CMwNodRef<CGameCtnCampaign> Campaign = {}; // of that map; null: there is none
        CGameFlow::SOpponent Best = {};
    };
    SAchievement TakeAchievement() { return std::exchange(m_Achievement, {}); }

    // Of the list of campaigns, which has no others.
    void ShowSkillsAlone(CGameMenuFrame* page);

private:
    void MenuSolo_RefreshScores();
    void ShowStrips();
    void MenuSolo_FillMedalLadder();
    void MenuSolo_InitSkillLadder();
    void MenuSolo_FillSkillLadder();
    void MenuSolo_OnSkillLadderRowSelected();
    void MenuSolo_SelectSkillLadderRow(u32 index);
    void MenuSolo_SetupAchievementsGrid(const CControlListItem& player);
    void MenuSolo_OnAchievementSelected();

    CControlBase* Find(const char* frame, const char* control = nullptr) const;
    CGameControlGridCard* FindLadder(const char* frame) const;
    CGameControlGridCard* FindAchievements() const;

    CMwNodLink<CGameMenuFrame> m_Page;
    bool m_IsSkillsAlone = false;
    CFastString m_AchieverLogin; // whose achievements are listed
    CFastStringInt m_AchieverName;
    SAchievement m_Achievement;
    const CMwNodRef<CZoneGrid> m_Zones = new CZoneGrid(Menus); // besides that of map rankings
    bool MenuSoloLadderBoth_ShowSkillPointsOrElseMedals = false;
};

// Friends and the player by their medals in a campaign, the best first. Who has told none comes last, without a place.
std::vector<CMwNodRef<CControlListItem>> BuildMedalLadder(const CGameCtnCampaign& campaign);

// The best players of a zone, with the player at the end if he is not among them.
struct SSkillLadder {
    std::vector<CMwNodRef<CControlListItem>> Rows;
    u32 OwnRow = 0xFFFFFFFF;
};
SSkillLadder BuildSkillLadder(std::span<const CMwNodRef<CGameHighScore>> best, const CGameHighScore* own, size_t room);
