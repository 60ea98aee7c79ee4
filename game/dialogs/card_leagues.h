#pragma once

#include "game/cards/grid_card.h"
#include "game/menus/menus_part.h"

class CGameControlCardCtnChallengeInfo;

// Returns a title such as "Skillpoints on A01:". Names the running map if `map` is null, because a map that came from a
// host is not in the list of maps.
CFastStringInt MakeSkillpointsTitle(const CGameCtnChallengeInfo* map);
// Sets the title of the card `cardName` inside of `root`. Does nothing if the card gets its title from an object that
// it shows.
void SetCardTitleByName(CControlBase* root, std::string_view cardName, const CFastStringInt& text);

// Chooses the league whose records the cards of maps show. The player can step from the world to each subscribed group.
class CCardLeagues : public CGameMenusPart {
    MW_PART(CCardLeagues, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    using CLeagues = CFastBuffer<CMwNodRef<CGameLeague>>;
    const CLeagues& BuildLeagueCycle(); // empty for a player without groups
    void ResetLeagueCycle();
    void ForgetAccount() override { ResetLeagueCycle(); }
    // Chooses entry `index` of BuildLeagueCycle(), or else its first one. Chooses none if the list is empty.
    void ChooseLeague(u32 index);

    void ShowLeagueOnMapCard(CGameControlCardCtnChallengeInfo& card);

    CMwNodRef<CGameLeague> CurrentLeague; // null: the league of the profile
    u32 Index = 0;                        // the place of `CurrentLeague` in `m_Cycle`

private:
    CLeagues m_Cycle;
};
