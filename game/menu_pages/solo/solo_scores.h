#pragma once

#include "control/lists/list_item.h"
#include "game/application/flow.h"
#include "game/dialogs/player/zone_grid.h"

// The rankings beside campaigns, by medals and by skill points, and the achievements of a player who is picked there.
class CSoloScores : public CGameMenusPart {
    MW_PART(CSoloScores, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;
    void OnScoresChanged() override;

    void MenuSolo_InitScores(CGameMenuFrame* page);
    // Shows the player's medals or skill points, if the master server ranks them. With `withLadders`, also shows how
    // players rank by them.
    void MenuSolo_UpdateScoreFrames(bool withLadders);
    // Changes from medals to skill points, or back, if the master server ranks both. With `withLadders`, also shows
    // how players rank by them.
    void ToggleBetweenMedalsAndSkills(bool withLadders);

    // The record that the player wants to beat. Its map is in `SelectedChallengeInfo`.
    struct SRecordToBeat {
        CMwNodRef<CGameCtnCampaign> Campaign = {}; // the campaign that has the record's map; null: no record was chosen
        CGameFlow::SOpponent Opponent = {};
    };
    SRecordToBeat TakeRecordToBeat() { return std::exchange(m_RecordToBeat, {}); }

    // Shows skill points but no medals on `page`, the list of campaigns.
    void ShowSkillsAlone(CGameMenuFrame* page);

private:
    void MenuSolo_RefreshScores();
    void ShowZoneRanks();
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
    CFastString m_AchieverLogin; // the player whose achievements are listed
    CFastStringInt m_AchieverName;
    SRecordToBeat m_RecordToBeat;
    const CMwNodRef<CZoneGrid> m_Zones = new CZoneGrid(Menus); // a separate grid: map rankings use Part<CZoneGrid>()
    bool MenuSoloLadderBoth_ShowSkillPointsOrElseMedals = false;
};

// Lists the player and the player's friends by their medals in the campaign, the best first. Friends whose medals are
// unknown come last, without a rank.
std::vector<CMwNodRef<CControlListItem>> BuildMedalLadder(const CGameCtnCampaign& campaign);

// The best players of a zone by skill points. If the player has skill points but is not among the best, the last row
// shows the player.
struct SSkillLadder {
    std::vector<CMwNodRef<CControlListItem>> Rows;
    u32 OwnRow = 0xFFFFFFFF;
};
SSkillLadder BuildSkillLadder(std::span<const CMwNodRef<CGameHighScore>> best, const CGameHighScore* own, size_t room);
