#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

class CGameControlCardCtnChallengeInfo;

// "Skillpoints on A01:"
CFastStringInt MakeSkillpointsTitle(const CGameCtnChallengeInfo* map);
// Where the card shows texts of its own.
void SetCardTitleByName(CControlBase* card, std::string_view name, const CFastStringInt& text);

// Whose records the cards of maps show. The player steps from the world to each of his groups.
class CCardLeagues : public CGameMenusPart {
    MW_PART(CCardLeagues, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    using CLeagues = CFastBuffer<CMwNodRef<CGameLeague>>;
    const CLeagues& BuildLeagueCycle(); // empty for a player without groups
    void ResetLeagueCycle();
    void ForgetAccount() override { ResetLeagueCycle(); }
    void ChooseLeague(u32 index); // of the cycle, which begins anew at its end

    void ShowLeagueOnMapCard(CGameControlCardCtnChallengeInfo& card);

    CMwNodRef<CGameLeague> CurrentLeague; // null: that of the profile
    u32 Index = 0;                        // in the cycle

private:
    CLeagues m_Cycle;
};
