#pragma once

#include "game/cards/card.h"
#include "game/players/buddy.h"

// Shows a friend or a member of a group, and whether this player is online. ButtonRemove and ButtonSendMessage only run
// the callbacks.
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
