#pragma once

#include "game/cards/card.h"
#include "game/scores/ladder_ranking.h"
#include "game/scores/league.h"

// Shows an entry of a ranking, such as a player or a zone.
class CGameControlCardLadderRanking : public CGameCardOf<CGameLadderRanking> {
    MW_CLASS(CGameControlCardLadderRanking, CGameControlCard)

    CGameControlCardLadderRanking();

protected:
    void UpdateFromDisplayedNod() override;

private:
    static const SChild kChilds[];
    // Returns the rank if it is one of the first three and these are shown as medals, otherwise 0.
    template <auto Rank> u32 GetMedal() const { return UseTop3Medals && GetOf<Rank>() < 4 ? GetOf<Rank>() : 0; }
    template <auto Rank> bool HasMedal() const { return GetMedal<Rank>() != 0; }
    template <auto Rank> bool IsShownAsNumber() const { return GetMedal<Rank>() == 0; }
    bool HasLogo() const { return GetLogo(); }
    bool HasSubGroupLogo() const { return GetSubGroupLogo(); }
    CPlugFileImg* GetLogo() const { return GetDisplayed() ? GetDisplayed()->GetLogoImage() : nullptr; }
    CPlugFileImg* GetSubGroupLogo() const { return GetDisplayed() ? GetDisplayed()->GetSubGroupLogoImage() : nullptr; }
    CFastStringInt GetName() const;
    CFastStringInt GetPath() const { return MakeDisplayablePath(GetOf<&CGameLadderRanking::Path>()); }
    CFastStringInt GetScoreText() const { return Widen(GetOf<&CGameLadderRanking::ScoreStr>()); }
    float GetStarsRatio() const;

    bool DoSelectionOnChildsCount = true; // true: only entries with a ChildsCount above 0 can be selected
    bool UseTop3Medals = false;
};
