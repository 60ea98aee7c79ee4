#pragma once

#include "game/dialogs/player/account_fields.h"
#include "game/players/player_tag_icons.h"

// What the player has changed on the page of his profile.
struct SGameAccountPage {
    CFastStringInt NickName = {};
    CFastString NewPassword = {}, EMail = {}; // an empty password stays as it is
    bool AcceptsNews = false;
    bool HasChanged = false, HaveChunksChanged = false;
    CMwNodRef<CGameLeague> Zone = {}; // to move to; null: he stays

    ~SGameAccountPage() { WipeText(NewPassword); }
};

// Who the player is: his name, his account, how others see him, where he lives and in which groups he is. He changes
// copies, which the application takes over when he leaves.
class CProfilePage : public CGameMenusPart {
    MW_PART(CProfilePage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuProfile_PrepareEdit(); // as the profile has it
    SGameAccountPage FindChanges() const;
    void RefreshOwnPlayerCard();

    CMwNodRef<CGameLeague> OnlineAccount_NewLeague, Menu_GroupToManage;
    bool AreGroupsUnavailable = false;

private:
    void MenuProfile();
    void MenuProfile_Launch();
    void ShowInGamePlayerPage();
    void MenuProfile_OnGroupSelected();
    void MenuProfile_OnChangeZone();
    void MenuProfile_OnReceiveNews();
    void MenuProfile_OnCheckModifications();
    void MenuProfile_OnDisconnectAccount();
    void MenuProfile_OnDisconnectAccountConfirmed();
    void BindAccount(CGameMenuFrame* frame, bool isOnline);
    void ShowGroups(CGameMenuFrame* frame, bool isOnline);
    void ShowOthers(CGameMenuFrame* frame, bool isOnline);

    CAccountFields& m_Typed = Menus.Part<CAccountFields>();
    struct {
        CFastString EMail, ClubLink;
        CFastStringInt Description;
        CMwNodRef<CGameLeague> Zone;
    } m_Former;
    SPlayerTagIcons m_Icons;
    CFastStringInt MenuProfile_HornName;
    u32 MenuProfile_GroupsCount = 0;
};
