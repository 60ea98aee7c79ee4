#pragma once

#include "game/menus/menus_part.h"

class CGameCtnApp;

// The dialog for the type of a map, which is a script, and for its style, which is free text. It suggests types and
// styles.
class CMapTypeDialog : public CGameMenusPart {
    MW_PART(CMapTypeDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CGameCtnMenus::CAnswer DialogSetChallengeType();

    CFastStringInt MapTypeSuggestedByTitle;

    struct SSuggestions {
        std::vector<CFastStringInt> Types, Styles;
    };
    // The suggestions begin with the type that the title suggests and with the player's recent choices. Then follow
    // the types and styles that most maps have.
    SSuggestions MakeSuggestions() const;

private:
    void Refresh();
    void ShowSuggestions();
    template <u32 Index> void PickType();
    template <u32 Index> void PickStyle();
    void DialogSetChallengeType_ShowPickType();
    void DialogSetChallengeType_TypePicked();
    void DialogSetChallengeType_ShowPickStyle();
    void DialogSetChallengeType_StylePicked();
    void DialogSetChallengeType_OnOk();
    void Open() { DialogSetChallengeType(); }

    u32 GetNbLaps() const;
    void SetNbLaps(u32 count);
    CGameCtnChallenge* GetMap() const;
    CFastStringInt GetPickedFilePath() const;

    SSuggestions m_Suggestions;
};
