#pragma once

#include "game/cards/card.h"
#include "game/players/buddy.h"

// Shows a friend, and whether the friend is online. The buttons only run the callbacks, which other code sets.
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
