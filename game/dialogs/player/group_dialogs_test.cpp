/*
 * Runs the group dialogs as coroutines against menus built in memory and a server whose replies
 * are set beforehand. A test starts a dialog routine, lets it run until a frame or message shows,
 * then presses a button or writes a menu member and lets it run on. The fixture's replies let the
 * usual requests succeed, so a test sets its own only where it needs a refusal or a list. Results
 * are read back from the menus, the group manager and the account settings.
 */
#include "game/dialogs/player/group_dialogs.h"

#include "game/cards/kinds/buddy.h"
#include "game/cards/kinds/league.h"
#include "game/dialogs/player/add_buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/scores/league_manager.h"
#include "tests/online_menus.h"

namespace {

struct Groups : testing::Test, SOnlineMenus {
    Groups()
    {
        // Each line of this text describes one frame: its name, then the controls that the dialog
        // code and the tests look up by name.
        Menus->Dialogs = NewMenu(R"(
            FrameDialogCreateGroup: Button ButtonCreate, Button ButtonCancel
            FrameDialogAddGroup: Button ButtonOk, Button ButtonCreate, Label LabelCreate
            FrameDialogSelectGroup: Button ButtonCreate, Button ButtonCancel
            FrameDialogManageGroup: Button ButtonInvite, Button ButtonUnsubscribe, Button ButtonSetDefault,
            FrameDialogInviteToGroup: Button ButtonAdd, Button ButtonCancel
            FrameDialogViewPlayersInGroup: Button ButtonOk
            FrameDialogAddBuddy: Button ButtonAdd, Button ButtonCancel, Entry EntryLogin)");
        AddCardType("Group", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
        Grid = &AddGrid(Menus->FindDialog("FrameDialogSelectGroup"), "GridGroups");
        GroupCard = NewCard<CGameControlCardLeague>({ "ButtonSelection" });
        GroupCard->Id = CMwId("CardGroup");
        Menus->FindDialog("FrameDialogAddBuddy")->AddControl(*GroupCard);
        // The dialogs under test send these requests themselves, so a test that sets no reply gets
        // past both the permission check and the request. CanBeMadeDefaultAndLeft overwrites the
        // reply for InviteToGroup to get a refusal.
        for (const char* request :
             { "CreateGroup", "InviteToGroup", "SubscribeToGroup", "UnsubscribeFromGroup", "AddBuddy" })
            Server.Answers[request] = "<c><a>1</a></c>"; // the request is allowed, and costs nothing
        // The feature "Groups" is not part of this offer. SelectDialogListsTheSubscribedGroups,
        // which needs the list from the server, offers it itself.
        Offer("<i><n>Buddies</n><v>1</v></i><i><n>GroupsDefaultGroup</n><v>1</v></i>");
    }
    // Stands in for typing into an entry by writing the menu member directly. It writes narrow
    // text only.
    void Type(const char* member, const char* text) { WriteMember(*Menus, member, CFastString(text)); }
    // Puts a group straight into the manager's list, without a request, so that a test can start
    // with the player already subscribed. The login also serves as the name.
    CMwNodRef<CGameLeague> AddGroup(const char* login)
    {
        const CMwNodRef<CGameLeague> group = new CGameLeague;
        group->Name = Widen(login);
        group->Login = login;
        Client.SubscribedGroupsManager->AddLeague(group);
        return group;
    }

    CGameControlGridCard* Grid;
    CMwNodRef<CGameControlCardLeague> GroupCard;
};

} // namespace

// Tries an unfilled form first: all three complaints must arrive in one message, and the dialog
// must come back so that the player can correct the input.
TEST_F(Groups, NewOnesHaveANameALoginAndAPassword)
{
    auto dialog = DialogCreateGroup(*Game);
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogCreateGroup");
    Press(Menus->Dialogs, "ButtonCreate");
    EXPECT_EQ(RunUntilDialog(dialog), "Cannot create the group:\n- No name given\n"
                                      "- Your login must contain between 3 to 25 characters.\n"
                                      "- Your password must contain between 5 to 10 characters.\n");
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogCreateGroup");
    // The name is wide text, unlike the login and the passwords, so it cannot go through Type.
    WriteMember(*Menus, "DialogManageGroup_Name", CFastStringInt(u"Friends"));
    Type("DialogManageGroup_Login", "friends");
    Type("DialogManageGroup_Pass", "secret");
    Type("DialogManageGroup_PassConfirm", "secret");
    Press(Menus->Dialogs, "ButtonCreate");
    EXPECT_EQ(RunUntilDialog(dialog), "Your group has been successfully created.");
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(dialog), "");
    // No list of groups is requested here: the group is found because DoCreateAGroup adds it to
    // the manager itself.
    EXPECT_TRUE(Client.SubscribedGroupsManager->FindLeagueByLogin("friends"));
    EXPECT_EQ(Member<CFastString>(*Menus, "DialogManageGroup_Pass"), "");
}

TEST_F(Groups, SelectDialogListsTheSubscribedGroups)
{
    // EnsureSubscribedGroups gives up before sending anything if the server lacks this feature.
    // The one group in the reply below then has to give one card.
    Offer("<i><n>Groups</n><v>1</v></i>");
    Server.Answers["GetSubscribedGroups"] = "<c><z><i><n>Rocks</n><l>rocks</l></i></z></c>";
    auto dialog = DialogSelectGroup(*Game, true);
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogSelectGroup");
    EXPECT_EQ(Grid->GetItemCount(), 1u);
}

// Takes one subscribed group through the whole management dialog: made the default, used for an
// invitation that is refused, and finally left.
TEST_F(Groups, CanBeMadeDefaultAndLeft)
{
    const CMwNodRef<CGameLeague> group = AddGroup("club");
    auto dialog = DialogManageGroup(*Game, group);
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogManageGroup");
    Press(Menus->Dialogs, "ButtonSetDefault");
    // Both questions of SetAsDefaultGroup speak of the best replays, so this check holds whether
    // or not a former default group is found.
    EXPECT_NE(RunUntilDialog(dialog).find("best replays"), std::string::npos);
    Reply("ButtonYes");
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogManageGroup");
    EXPECT_EQ(Profile->AccountSettings->DefaultGroupLogin, "club");
    // A group that already is the default cannot be made so again.
    EXPECT_TRUE(Find(Menus->Dialogs, "ButtonSetDefault")->IsReadOnly);

    // An error reply makes DoInviteToGroup return false, on which the invitation dialog has to
    // open again instead of falling back to the management dialog.
    Server.Answers["InviteToGroup"] = "<e><v>7</v></e>";
    Press(Menus->Dialogs, "ButtonInvite");
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogInviteToGroup");
    Type("DialogManageGroup_Login", "bob");
    Press(Menus->Dialogs, "ButtonAdd");
    RunUntilDialog(dialog);
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogInviteToGroup") << "a refused one may be mended";
    Press(Menus->Dialogs, "ButtonCancel");
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogManageGroup");

    // Leaving takes two answers: Yes to the question whether to leave, then OK to the message of
    // success.
    Press(Menus->Dialogs, "ButtonUnsubscribe");
    RunUntilDialog(dialog);
    Reply("ButtonYes");
    RunUntilDialog(dialog);
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(dialog), "");
    EXPECT_TRUE(Client.SubscribedGroupsManager->GetLeagues().empty());
}

TEST_F(Groups, PressingAMemberCardAsksToJoinThatPlayer)
{
    AddCardType("PlayerInGroup", ClassIdOf<CGameControlCardBuddy>,
                { "ButtonSelection", "ButtonRemove", "ButtonSendMessage" });
    // In menus, the control that is copied for each card may have no name.
    Game->Resources->GeneralCardManager->DataTypes.back()->CardTemplate->Id = {};
    CGameControlGridCard& players = AddGrid(Menus->FindDialog("FrameDialogViewPlayersInGroup"), "GridPlayers");
    Server.Answers["GetPlayersInGroup"] = "<c><n>1</n><i><i><l>bob</l><o>1</o><s><lo>home</lo><r>1</r></s></i></i></c>";
    auto dialog = DialogViewPlayersInGroup(*Game, AddGroup("club"));
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogViewPlayersInGroup");
    // The frame shows before the list of members is filled, so frames have to pass until the card
    // for bob exists.
    FramesUntil([&] { return players.GetItemCount() == 1; });
    Frame();
    // The card type has a button for removing, but in this list it has to be gone, while the one
    // for messages stays.
    EXPECT_FALSE(FindControlByName(players.GetCard(0), "ButtonRemove"));
    EXPECT_TRUE(FindControlByName(players.GetCard(0), "ButtonSendMessage"));
    PressOnCard(players, 0);
    // The press ends the dialog. The menus learn what to do next from MenuResult and SelectedName
    // alone.
    EXPECT_EQ(RunUntilDialog(dialog), "");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::JoinPlayer);
    EXPECT_EQ(Menus->SelectedName, "bob");
}

// Adds a buddy twice, with the invitation box written once and then twice. The expected requests
// show whether an invitation went out along with the new buddy.
TEST_F(Groups, NewBuddyIsInvitedToAGroupIfTheBoxIsTicked)
{
    AddGroup("club");
    const struct {
        int Ticks;
        std::vector<std::string> Asked;
    } cases[] = { { 1, { "AddBuddy", "InviteToGroup", "InviteToGroup" } }, { 2, { "AddBuddy" } } };
    for (const auto& [ticks, asked] : cases) {
        auto dialog = DialogAddOrInviteBuddy(*Game, false);
        EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogAddBuddy");
        Type("DialogAddOrInviteBuddy_Login", "Bob");
        WriteMember(*Menus, "DialogAddOrInviteBuddy_InviteToJoinAGroup", true);
        // With the box ticked and no group chosen yet, the buddy cannot be added. Choosing a group
        // below unlocks the button.
        EXPECT_TRUE(Find(Menus->Dialogs, "ButtonAdd")->IsReadOnly) << "into which group?";
        Frame();
        ASSERT_TRUE(FocusControl(*FindControlByName(GroupCard.Get(), "ButtonSelection")));
        FindControlByName(GroupCard.Get(), "ButtonSelection")->OnAction();
        EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogSelectGroup");
        // AddGroup has made "club" the only group, so it is card 0.
        PressOnCard(*Grid, 0);
        EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogAddBuddy");
        // Writing the member a second time takes the invitation back: this case expects AddBuddy
        // alone.
        if (ticks == 2) WriteMember(*Menus, "DialogAddOrInviteBuddy_InviteToJoinAGroup", true);
        EXPECT_FALSE(Find(Menus->Dialogs, "ButtonAdd")->IsReadOnly);
        Press(Menus->Dialogs, "ButtonAdd");
        while (RunUntilDialog(dialog) != "") Reply("ButtonOk");
        // The names must cover this turn only, or the second case would still see the invitations
        // of the first.
        EXPECT_EQ(Server.TakeRequestNames(), asked);
        // The login was typed as "Bob", but the account has to find it as "bob".
        EXPECT_TRUE(Profile->AccountSettings->FindBuddy("bob"));
    }
}
