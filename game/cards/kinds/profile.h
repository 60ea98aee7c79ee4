#pragma once

#include "game/cards/card.h"
#include "game/profile/profile.h"

// Shows a player's profile on this machine. The nickname can be typed into the card. To choose, remove or connect the
// profile, or to choose its avatar, the card only runs callbacks.
class CGameControlCardProfile : public CGameCardOf<CGamePlayerProfile> {
    MW_CLASS(CGameControlCardProfile, CGameControlCard)

    CGameControlCardProfile();
    void BindActions(CMwNod* nod) override;

    CMwNodCall<CGamePlayerProfile*> ChooseAvatarCallback;
    CMwNodCall<> ChooseCallback, RemoveCallback, ConnectCallback;

private:
    static const SChild kChilds[];
    void OnChooseProfile() { ChooseCallback(); }
    void OnRemoveProfile() { RemoveCallback(); }
    void OnConnectProfile() { ConnectCallback(); }
    CGamePlayerProfileChunk_AccountSettings* GetAccount() const;
    CFastStringInt GetLogin() const;
    CFastStringInt GetNickName() const;
    void SetNickName(const CFastStringInt& name);
    CMwNod* GetNoAvatar() const { return nullptr; }
    void OnChooseAvatar(CMwNod*) { ChooseAvatarCallback(GetDisplayed()); }
};
