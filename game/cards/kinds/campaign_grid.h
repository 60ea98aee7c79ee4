#pragma once

#include "control/label.h"
#include "control/lists/grid.h"
#include "game/cards/card.h"
#include "game/map/lists/campaign.h"

// The maps of a group as a column of cards, each a copy of one.
class CGameControlGridCtnChallengeGroup : public CControlGrid {
    MW_CLASS(CGameControlGridCtnChallengeGroup, CControlGrid)

    CGameControlGridCtnChallengeGroup() { IsStackNeeded = true; }
    void SetChallengeGroup(CGameCtnChallengeGroup* group); // no longer that of the member it was bound to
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
    EAlignment ChallengeAlignment{ 1 }; // kept for designers
    CMwNodRef<CGameControlCard> m_CardTemplate;
    CMwNodCall<> m_CardCallback;
    std::vector<CMwNodRef<CGameControlCard>> m_Cards;
};

// All groups of a campaign side by side, with their names in a grid of their own.
class CGameControlGridCtnCampaign : public CControlGrid {
    MW_CLASS(CGameControlGridCtnCampaign, CControlGrid)

    CGameControlGridCtnCampaign() { IsStackNeeded = true; }
    void SetCampaign(CGameCtnCampaign* campaign); // no longer that of the member it was bound to
    void SetCardCallback(const CMwNodCall<>& call) { m_CardCallback = call; } // of the next campaign

    void Draw() override;
    void UpdateHover() override;
    void UpdateFromBoundValue() override;
    bool AcceptsMemberBinding() const override;

private:
    enum class EAlignment : u32;
    void SetNameLabel(CControlLabel* label);
    void SetNamesGrid(CControlGrid* grid);
    void Rebuild();
    void RebuildNames();
    void AlignNames();

    CMwNodLink<CGameCtnCampaign> Campaign;
    CMwNodRef<CControlLabel> CampaignNameLabel;
    CMwNodRef<CControlGrid> ChallengeGroupNamesGrid;
    EAlignment ChallengeGroupAlignment{ 1 }; // kept for designers
    CMwNodRef<CGameControlCard> ChallengeCardTemplate;
    CMwNodCall<> m_CardCallback;
    std::vector<CMwNodRef<CGameControlGridCtnChallengeGroup>> m_Groups;
    bool m_IsDrawing = false;
};
