#pragma once

#include "game/dialogs/player/account_fields.h"
#include "game/players/player_tag_icons.h"

// What the page of the profile holds, and whether the player has changed something.
struct SGameAccountPage {
    CFastStringInt NickName = {};
    CFastString NewPassword = {}, EMail = {}; // `NewPassword` is empty if the password stays as it is
    bool AcceptsNews = false;
    bool HaveAccountPartsChanged = false, HavePublicTextsChanged = false;
    CMwNodRef<CGameLeague> NewZone = {}; // the zone to which the player moves; null: the player stays

    ~SGameAccountPage() { WipeText(NewPassword); }
};

// The page of the player's profile: name, account, how others see the player, the player's zone and groups. The player
// changes copies of the name, the mail address and the zone, which the application takes over when the player leaves
// the page. Some other data, such as the description, is changed at once.
class CProfilePage : public CGameMenusPart {
    MW_PART(CProfilePage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuProfile_PrepareEdit(); // fills the page with the present data of the account
    SGameAccountPage GetPageContent() const;
    void RefreshOwnPlayerCard();

    CMwNodRef<CGameLeague> OnlineAccount_NewLeague, Menu_GroupToManage;
    bool AreGroupsUnavailable = false;

private:
    void MenuProfile();
    void MenuProfile_Launch();
    void ShowInGamePlayerPage();
    void MenuProfile_OnGroupSelected();
    void ManageGroup(CGameLeague* group);
    void OnGroupCardCreated(CControlBase* card);
    void MenuProfile_OnChangeZone();
    void MenuProfile_OnReceiveNews();
    void MenuProfile_OnCheckModifications();
    void MenuProfile_OnDisconnectAccount();
    void MenuProfile_OnDisconnectAccountConfirmed();
    void BindAccount(CGameMenuFrame* frame, bool isOnline);
    void ShowGroups(CGameMenuFrame* frame, bool isOnline);
    void ShowRestOfPage(CGameMenuFrame* frame, bool isOnline);

    CAccountFields& m_Typed = Menus.Part<CAccountFields>();
    struct {
        CFastString EMail, ClubLink;
        CFastStringInt Description;
        CMwNodRef<CGameLeague> Zone;
    } m_Former;
    SPlayerTagIcons m_AvatarAndTags;
    CFastStringInt MenuProfile_HornName;
    u32 MenuProfile_GroupsCount = 0;
};
