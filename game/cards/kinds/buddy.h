#pragma once

#include "game/cards/card.h"
#include "game/players/buddy.h"

// A friend, and whether he plays. Whoever lists him does what its buttons offer.
class CGameControlCardBuddy : public CGameCardOf<CGameBuddy> {
    MW_CLASS(CGameControlCardBuddy, CGameControlCard)

    CGameControlCardBuddy();

    CMwNodCall<CGameBuddy*> RemoveCallback, SendMessageCallback;

private:
    static const SChild kChilds[];
    void OnRemove() { RemoveCallback(GetDisplayed()); }
    void OnSendMessage() { SendMessageCallback(GetDisplayed()); }
    CFastStringInt GetLoginOrNickName() const;
    CFastStringInt GetStatus() const;
    CMwNod* GetAvatarOrLeague() const;
};
