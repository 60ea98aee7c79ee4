/*
 * Runs the page on which players edit their profile and their online account.
 * MenuProfile_PrepareEdit copies the account into m_Typed, which the entries show, and keeps the
 * values for later comparison in m_Former; MenuProfile_Launch then binds the controls and shows
 * the frame. On leaving, GetPageContent works out what has changed, and
 * MenuProfile_OnCheckModifications either requests a save or returns to the main page. Most
 * actions do no work themselves but set Menus.MenuResult, which tells the menus what to do next.
 */
#include "game/dialogs/player/profile_page.h"

#include "game/application/ctn_app.h"
#include "game/application/profiles/profiles.h"
#include "game/cards/kinds/league.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/player/link_label.h"
#include "game/dialogs/player/official_tags.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/page_address.h"
#include "game/player_name.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "net/master/account_rules.h"
#include "system/paths.h"

// clang-format off
MW_PART_TABLE(CProfilePage, MenusPart<CProfilePage>) = { 0x3B0, {
    NODE(OnlineAccount_NewLeague, CGameLeague),
    NODE(Menu_GroupToManage, CGameLeague),
    FIELD(MenuProfile_HornName),
    FIELD(MenuProfile_GroupsCount),
    ACTION(MenuProfile),
    ACTION(MenuProfile_Launch),
    MENU_RESULT(MenuProfile_OnChooseAvatar, ChooseAvatar),
    MENU_RESULT(MenuProfile_OnChangeHorn, ChooseHorn),
    MENU_RESULT(MenuProfile_OnAddGroup, AddGroup),
    ACTION(MenuProfile_OnGroupSelected),
    ACTION(MenuProfile_OnChangeZone),
    MENU_RESULT(MenuProfile_OnChangePass, ChangePassword),
    ACTION(MenuProfile_OnReceiveNews),
    ACTION(MenuProfile_OnCheckModifications),
    ACTION(MenuProfile_OnDisconnectAccount),
    ACTION(MenuProfile_OnDisconnectAccountConfirmed),
    ACTION(ShowInGamePlayerPage),
    MENU_RESULT(MenuProfile_RemoveGroup, RemoveGroup),
} };
// clang-format on

static const CGameMasterServer* GetServer() { return CurrentGame().MasterServer.Get(); }

// Editing the profile.

void CProfilePage::MenuProfile() { Menus.MenuResult = EMenuResult::EditProfile; }

// Has to run before the page is edited, since GetPageContent compares with the values stored here.
// Without an account it leaves the former values untouched.
void CProfilePage::MenuProfile_PrepareEdit()
{
    const auto* const account = GetSignedInOrCurrentAccount();
    if (!account) return;
    // Holds the values that the account can no longer supply later. The description and the club
    // link are edited in the account itself, so their old texts would be lost. The nickname is
    // missing here because the account keeps the old one while m_Typed holds the new one.
    m_Former = { .EMail = GetServer() ? GetServer()->SubscribeEMail : CFastString(),
                 .ClubLink = account->ClubLinkUrl,
                 .Description = account->Description,
                 .Zone = account->League };
    m_Typed.OnlineAccount_Login = account->OnlineLogin;
    m_Typed.OnlineAccount_PassNew = account->GetPassword();
    m_Typed.OnlineAccount_EMail = m_Former.EMail;
    m_Typed.OnlineAccount_NickName = account->NickName;
    m_Typed.OnlineAccount_AcceptNews = account->ReceiveNews;
    // A zone chosen later replaces this node, while m_Former.Zone keeps the one the account had.
    OnlineAccount_NewLeague = account->League;
}

// Collects the typed values and marks which groups of them need saving. It changes neither the
// account nor the page.
SGameAccountPage CProfilePage::GetPageContent() const
{
    const auto* const account = GetSignedInOrCurrentAccount();
    if (!account) return {};
    SGameAccountPage page{ .NickName = m_Typed.OnlineAccount_NickName,
                           .EMail = m_Typed.OnlineAccount_EMail,
                           .AcceptsNews = m_Typed.OnlineAccount_AcceptNews };
    // The name is normalized before it is compared, so a difference that normalizing removes does
    // not count as a change.
    NormalizePlayerName(page.NickName);
    const CFastString& password = m_Typed.OnlineAccount_PassNew;
    // If the master server has not answered a change, nobody knows whether it has stored the change. So the account is
    // sent once more, with its present values.
    const u32 unconfirmed = GetServer() ? GetServer()->OnlineProfile.UnconfirmedPartsMask : 0;
    // An unchanged password is normally left out, and an empty field does not count as a new one.
    // If the server has not confirmed an earlier password change, the same password is sent again
    // although it matches the account.
    if (!password.empty() && ((unconfirmed & kPasswordPart) != 0 || !account->MatchesPassword(password)))
        page.NewPassword = password;
    page.HaveAccountPartsChanged = unconfirmed != 0 || !page.NewPassword.empty() || page.EMail != m_Former.EMail ||
                                   page.NickName != account->NickName || page.AcceptsNews != account->ReceiveNews;
    // Compares the account with its own earlier texts, because the entries for both have written
    // straight into the account.
    page.HavePublicTextsChanged =
        account->Description != m_Former.Description || account->ClubLinkUrl != m_Former.ClubLink;
    const CGameLeague *const zone = OnlineAccount_NewLeague.Get(), *const former = m_Former.Zone.Get();
    // Zones are compared by path and name, because the same zone can be represented by two
    // different objects. A missing new zone is not a change, whereas a zone for an account that
    // had none is.
    if (zone && (!former || zone->GetPathAndName() != former->GetPathAndName())) page.NewZone = OnlineAccount_NewLeague;
    return page;
}

void CProfilePage::MenuProfile_OnCheckModifications()
{
    // The page for inputs is also left by this action, but has nothing to save here.
    if (Menus.CurrentPage != EMenuPage::Profile) return Menus.ShowPage(EMenuPage::Main);
    const SGameAccountPage page = GetPageContent();
    // The length is checked only for a changed address. Otherwise, an account whose stored address
    // exceeds the limit could not leave the page.
    if (page.EMail != m_Former.EMail && page.EMail.size() > AccountFieldLimits.EMailMaxLength) {
        Menus.BasicDialogs->DoMessage(Translated(u"Invalid email address."), u"OK");
        return;
    }
    if (page.HaveAccountPartsChanged || page.HavePublicTextsChanged || page.NewZone) {
        // The typed password stays in m_Typed on this path, because the page is about to be saved.
        // It is wiped below only when nothing has changed.
        Menus.MenuResult = EMenuResult::SaveProfile;
        return;
    }
    // The unnamed object lives only until the end of this statement, so the wipe is done before
    // the lines below run.
    CPasswordWiper(m_Typed.OnlineAccount_PassNew);  // wipes the password, which this page has shown
    if (Menus.App) Menus.App->SaveCurrentProfile(); // pages opened from this one may have changed the profile
    Menus.ShowPage(EMenuPage::Main);
}

void CProfilePage::MenuProfile_OnReceiveNews()
{
    // Flips the typed value only. The account keeps its old setting, which is how GetPageContent
    // notices the change.
    m_Typed.OnlineAccount_AcceptNews = !m_Typed.OnlineAccount_AcceptNews;
    RefreshControl(FindControlByName(Menus.FindPage("FrameProfile2"), "CheckReceiveNews"));
}

void CProfilePage::MenuProfile_OnChangeZone()
{
    // BindAccount disables the button when the service does not offer the change. The action
    // repeats that test, because it can also be reached by its name in the part table.
    if (IsOfferedOnline("ZoneChange")) Menus.MenuResult = EMenuResult::ChooseZone;
}

void CProfilePage::MenuProfile_OnGroupSelected()
{
    // The cast to CGameLeague relies on ShowGroups, which fills this grid with nothing but
    // leagues. If no card has the focus, the null pointer is passed on and ManageGroup ignores it.
    CMwNod* const group = GetFocusedNod(FindNamed<CGameControlGridCard>(Menus.FindPage("FrameProfile2"), "GridGroups"));
    ManageGroup(static_cast<CGameLeague*>(group));
}

// Serves both the selection of a card and the UnsubscribeCallback of a card. Either way the group
// is stored first, since whoever handles the ManageGroup result needs to know which one is meant.
void CProfilePage::ManageGroup(CGameLeague* group)
{
    if (!group) return;
    Menu_GroupToManage = group;
    Menus.MenuResult = EMenuResult::ManageGroup;
}

void CProfilePage::OnGroupCardCreated(CControlBase* card)
{
    // A card of another kind gives null here and is left without the callback.
    if (auto* const group = NodAs<CGameControlCardLeague>(card))
        group->UnsubscribeCallback = { *this, &CProfilePage::ManageGroup };
}

// What the page shows.

void CProfilePage::BindAccount(CGameMenuFrame* frame, bool isOnline)
{
    const bool isOffline = !isOnline;
    // `onlineOnly` hides a control while offline. `onlyShown` does the same but also locks it
    // online, so the login and the password can be seen there but not edited.
    const SControlAvailability onlineOnly{ .IsHidden = isOffline },
        onlyShown{ .IsHidden = isOffline, .IsDisabled = true };
    // Both columns are names that are looked up at run time, so renaming a control or an entry of
    // a part table means changing it here too. The nickname and the avatar are free offline;
    // online they are locked unless the service offers the change. The zone is the reverse: it is
    // locked offline as well.
    BindMenuControls(
        Menus, frame,
        { { "EntryNickName",
            "OnlineAccount_NickName",
            { .IsDisabled = isOnline && !IsOfferedOnline("NickNameChange") } },
          { "EntryLogin", "OnlineAccount_Login", onlyShown },
          { "EntryPassword", "OnlineAccount_PassNew", onlyShown },
          { "EntryEMail", "OnlineAccount_EMail", onlineOnly },
          { "CheckReceiveNews", "OnlineAccount_AcceptNews" },
          { "EntryHorn", "MenuProfile_HornName", { .IsDisabled = true } },
          { "ButtonChooseAvatar",
            "MenuProfile_OnChooseAvatar",
            { .IsDisabled = isOnline && !IsOfferedOnline("AvatarChange") } },
          { "ButtonChooseHorn", "MenuProfile_OnChangeHorn" },
          { "ButtonChangeZone",
            "MenuProfile_OnChangeZone",
            { .IsDisabled = isOffline || !IsOfferedOnline("ZoneChange") } },
          { "ButtonChangePass", "MenuProfile_OnChangePass", onlineOnly },
          { "ButtonReceiveNews", "MenuProfile_OnReceiveNews" },
          { "CardLeague", "OnlineAccount_NewLeague", { .IsDisabled = true } },
          { "CardBack", "MenuProfile_OnCheckModifications" },
          { "CardSkins", "MenuProfile_ChooseSkin" },
          { "CardInputs", "MenuConfigureInputs" },
          { "CardAdvanced", "MenuProfileAdvanced" },
          { "CardPlayerPage", "ShowInGamePlayerPage", { .IsHidden = isOffline || !IsOfferedOnline("PlayerPage") } },
          { "CardStats", "MenuStatistics" } });
    // These two entries are bound to the account itself, not to m_Typed, so typing changes the
    // account at once. This is why MenuProfile_PrepareEdit has to keep the former texts.
    for (const auto& [entry, member] :
         { std::pair("EntryDescription", "Description"), std::pair("EntryClubLink", "ClubLinkUrl") })
        BindControlMemberAndState(FindControlByName(frame, entry), GetSignedInOrCurrentAccount(), member, onlineOnly);
    LimitNewEntry(frame, "EntryEMail", AccountFieldLimits.EMailMaxLength);
}

void CProfilePage::ShowGroups(CGameMenuFrame* frame, bool isOnline)
{
    // `isOnline` implies that there is a server, as MenuProfile_Launch computes it. After the
    // early return below, GetServer() can therefore be used without a null check.
    const bool hasGroups = isOnline && !AreGroupsUnavailable && IsOfferedOnline("Groups");
    for (const char* control : { "FrameGroups", "LabelManageGroups", "ButtonAddGroup" })
        SetControlVisible(FindControlByName(frame, control), hasGroups);
    if (!hasGroups) return;
    const auto& groups = GetServer()->SubscribedGroupsManager->GetLeagues();
    MenuProfile_GroupsCount = u32(groups.size());
    // Without this entry there is no limit. With a value of 5, the add button works for 4 groups
    // and is locked from the fifth on.
    const SGameNamedValue* const most = GetServer()->FindNamedUrl("GroupsMaxCount");
    BindMenuControls(Menus, frame,
                     { { "ButtonAddGroup",
                         "MenuProfile_OnAddGroup",
                         { .IsDisabled = most && MenuProfile_GroupsCount >= most->Value } } });
    if (GetServer()->FindNamedUrl("ManageGroups"))
        ShowLinkLabel(frame, "LabelManageGroups", "ManageGroups", u"Manage groups online");
    if (auto* const grid = FindNamed<CGameControlGridCard>(frame, "GridGroups")) {
        const auto cards = MakeCardManager([](CMwNod*) -> CFastString { return "Group"; });
        // The callback is set before Setup receives the manager, so that cards created during
        // Setup are connected as well.
        cards->CardCreatedCallback = { *this, &CProfilePage::OnGroupCardCreated };
        grid->SetSelectCallback({ *this, &CProfilePage::MenuProfile_OnGroupSelected });
        grid->Setup(CGameControlGrid::kLocalItems, cards.Get(), groups);
    }
}

void CProfilePage::ShowRestOfPage(CGameMenuFrame* frame, bool isOnline)
{
    const auto show = [frame](const char* name, bool isVisible) {
        SetControlVisible(FindControlByName(frame, name), isVisible);
    };
    for (const char* label : { "FrameOnline", "LabelLogin", "LabelPassword", "LabelEMail", "LabelDescription" })
        show(label, isOnline);
    // The zone also matters offline, so its frame stays visible there if the account has one.
    show("FrameLocation", isOnline || OnlineAccount_NewLeague);
    show("CardCredits", false);
    CFastStringInt title = Translated(u"Account");
    // The server may be null while offline. It is read only after `isOnline` has proved true.
    if (isOnline && !GetServer()->AccountLabel.empty()) title += u" " + FromUtf8(GetServer()->AccountLabel);
    SetControlText(FindControlByName(FindControlByName(frame, "FramePlayerOnline"), "LabelTitle"), title);
    ShowLinkLabel(frame, "LabelPlayerPageLink", "PlayerPage", u"Your player page online");
    ShowLinkLabel(frame, "LabelClubLinkHelpLink", "ClubLinkPage", u"Manage your ClubLink");
    // The avatar display needs its container before RefreshOwnPlayerCard can show anything in it,
    // so these two calls must keep their order.
    m_AvatarAndTags.Bind(FindNamed<CControlContainer>(frame, "FrameAvatarControl"));
    RefreshOwnPlayerCard();
    // The page shows the local player, so the tags can be edited. If there is no local player, the
    // tag count is 0 and the frame is hidden.
    Menus.Part<COfficialTags>().OfficialTags_Bind(frame, CurrentGame().LocalPlayer.Get(), false);
}

// COfficialTags also calls this after a change to the chosen tags, so that the card on this page
// follows at once.
void CProfilePage::RefreshOwnPlayerCard() { m_AvatarAndTags.Show(CurrentGame().LocalPlayer.Get(), 0, true); }

// Fills and shows the page from what MenuProfile_PrepareEdit has stored. It does not reset the
// typed values, so the page can be shown again without losing them.
void CProfilePage::MenuProfile_Launch()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameProfile2");
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!frame || !profile) return Menus.ShowPage(EMenuPage::Main);
    // A server object alone is not enough; the game must also be connected to it. The three
    // methods below receive this one result, so they agree on what the page offers.
    const bool isOnline = GetServer() && CurrentGame().IsConnectedToMasterServer;
    // Drops the group chosen earlier, which would otherwise still be held as the one to manage.
    Menu_GroupToManage = {};
    MenuProfile_HornName = PathGetFileNameNoExt(profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Horn.Name);
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindAccount(frame, isOnline);
    ShowGroups(frame, isOnline);
    ShowRestOfPage(frame, isOnline);
    // MenuProfile_OnCheckModifications tests this value. With another page set here, leaving would
    // skip the comparison and lose the edits.
    Menus.CurrentPage = EMenuPage::Profile;
    Menus.ShowPageFrame(frame);
}

// Shows the page about the player that the online service offers.
void CProfilePage::ShowInGamePlayerPage()
{
    constexpr u32 kOfPlayer = 1;
    // The service can name its own page in this entry. Without a server or without the entry, the
    // fixed address "PlayerPage:Home" is used.
    const SGameNamedValue* const page = GetServer() ? GetServer()->FindLinkEntry("InGamePlayerPage") : nullptr;
    Menus.CurrentPage = EMenuPage::PlayerPage;
    Menus.ShowDrovalinkPage(kOfPlayer, page ? Widen(page->Text) : u"PlayerPage:Home");
}

// Disconnecting the profile from its account, so that it can be connected to another one.

void CProfilePage::MenuProfile_OnDisconnectAccount()
{
    // Nothing is changed yet. The work is done in the callback, which runs if the player answers
    // yes.
    DoAskConsent(*Menus.BasicDialogs,
                 { .Message = Translated(
                       u"Are you sure you want to disconnect your profile?\nProceed if you want to connect your "
                       u"profile to another account.\nYour current account will not be destroyed."),
                   .OnYes = { *this, &CProfilePage::MenuProfile_OnDisconnectAccountConfirmed } });
}

void CProfilePage::MenuProfile_OnDisconnectAccountConfirmed()
{
    // The profile is looked up when the answer arrives, not when the question is asked, because it
    // may have gone in the meantime.
    CGamePlayerProfile* const profile = GetSignedInOrCurrentProfile();
    if (!profile || !Menus.App) return;
    RemoveAccountFromProfile(*profile);
    // Empties the fields, because the page would otherwise still show the login and the password.
    m_Typed.OnlineAccount_Login = m_Typed.OnlineAccount_PassNew = {};
    // Has to follow the removal, or the profile would be stored with the account still in it.
    Menus.App->SaveCurrentProfile();
    Menus.App->SignOut(); // otherwise, the next player at this machine could spend the money of the account
    Menus.BasicDialogs->DoMessage(
        Translated(u"Profile disconnected.\nRestart the game to reconnect your profile to another account."), u"OK");
}
