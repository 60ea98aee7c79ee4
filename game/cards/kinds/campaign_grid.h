#pragma once

#include "control/label.h"
#include "control/lists/grid.h"
#include "game/cards/card.h"
#include "game/map/lists/campaign.h"

// Shows the maps of a group as a column of cards. Each card is a copy of the template.
class CGameControlGridCtnChallengeGroup : public CControlGrid {
    MW_CLASS(CGameControlGridCtnChallengeGroup, CControlGrid)

    CGameControlGridCtnChallengeGroup() { IsStackNeeded = true; }
    // Shows the maps of `group`. If that is another group than before, the grid no longer follows the member to which
    // it was bound.
    void SetChallengeGroup(CGameCtnChallengeGroup* group);
    void SetNameLabel(CControlLabel* label);
    void SetCardCallback(const CMwNodCall<>& call);
    void SetCardTemplate(CGameControlCard* card) { m_CardTemplate = card; }
    CControlLabel* GetNameLabel() const { return ChallengeGroupNameLabel.Get(); }

    void Draw() override;
    void UpdateHover() override;
    void UpdateFromBoundValue() override;
    bool AcceptsMemberBinding() const override;

private:
    enum class EAlignment : u32;
    void Rebuild();

    CMwNodLink<CGameCtnChallengeGroup> ChallengeGroup;
    CMwNodRef<CControlLabel> ChallengeGroupNameLabel;
    EAlignment ChallengeAlignment{ 1 }; // saved, but not used here
    CMwNodRef<CGameControlCard> m_CardTemplate;
    CMwNodCall<> m_CardCallback;
    std::vector<CMwNodRef<CGameControlCard>> m_Cards;
};

// Shows the groups of a campaign side by side, and their names in ChallengeGroupNamesGrid.
class CGameControlGridCtnCampaign : public CControlGrid {
    MW_CLASS(CGameControlGridCtnCampaign, CControlGrid)

    CGameControlGridCtnCampaign() { IsStackNeeded = true; }
    // Shows a campaign. If that is another one than before, the grid no longer follows the member to which it was
    // bound.
    void SetCampaign(CGameCtnCampaign* campaign);
    // `call` is called when the player picks a card. Cards that exist already do not get this callback.
    void SetCardCallback(const CMwNodCall<>& call) { m_CardCallback = call; }

    void Draw() override;
    void UpdateHover() override;
    void UpdateFromBoundValue() override;
    bool AcceptsMemberBinding() const override;

private:
    enum class EAlignment : u32;
    void SetCampaignNameLabel(CControlLabel* label);
    void SetNamesGrid(CControlGrid* grid);
    void Rebuild();
    void RebuildNames();
    void MatchNameWidthsToGroups();

    CMwNodLink<CGameCtnCampaign> Campaign;
    CMwNodRef<CControlLabel> CampaignNameLabel;
    CMwNodRef<CControlGrid> ChallengeGroupNamesGrid;
    EAlignment ChallengeGroupAlignment{ 1 }; // saved, but not used here
    CMwNodRef<CGameControlCard> ChallengeCardTemplate;
    CMwNodCall<> m_CardCallback;
    std::vector<CMwNodRef<CGameControlGridCtnChallengeGroup>> m_Groups;
    bool m_IsDrawing = false;
};
