#pragma once

#include "game/cards/card.h"
#include "game/scores/league.h"

// Shows a zone or a group of players: its path, and how many players and hosts are online there. ButtonUnsubscribe only
// runs the callback.
class CGameControlCardLeague : public CGameCardOf<CGameLeague> {
    MW_CLASS(CGameControlCardLeague, CGameControlCard)

    CGameControlCardLeague();

    CMwNodCall<CGameLeague*> UnsubscribeCallback;

private:
    static const SChild kChilds[];
    void OnUnsubscribe() { UnsubscribeCallback(GetDisplayed()); }
    CFastStringInt GetPath() const { return MakeDisplayablePath(GetOf<&CGameLeague::Path>()); }
    CFastStringInt GetName() const;
    template <auto Count> CFastString GetCountText() const;
    CPlugFileImg* GetLogo() const { return GetDisplayed() ? GetDisplayed()->GetLogoImage() : nullptr; }
};
