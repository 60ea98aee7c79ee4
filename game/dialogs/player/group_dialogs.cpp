/*
 * Runs the dialogs in which a player creates, joins, chooses and manages groups and looks at their
 * members. Each is a coroutine that binds a menu frame, waits for an answer and acts on it, and
 * most ask again until the work succeeds or the player leaves. Typed text and clicked objects are
 * kept in one menu part that these dialogs share, so a nested dialog works on the same fields as
 * the one that opened it. After a group is created, joined or left, data that depends on groups is
 * reset.
 */
#include "game/dialogs/player/group_dialogs.h"

#include "game/application/online_scores.h"
#include "game/cards/kinds/buddy.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/card_leagues.h"
#include "game/dialogs/player/account_faults.h"
#include "game/dialogs/player/account_fields.h"
#include "game/dialogs/player/groups.h"
#include "game/dialogs/player/link_label.h"
#include "game/map/lists/campaign.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"
#include "net/master/account_rules.h"

namespace {

// Holds what the menu controls write by name and what the player clicks in the group grids. The
// SetUp methods find and bind a frame, and the dialogs call them again before each showing, so
// that buttons and lists match the present state.
class CGroupDialogs : public CGameMenusPart {
    MW_PART(CGroupDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // Answers are told apart by number alone, so these must differ from one another and from the
    // kOk and kCancel of the dialog layer. Those after kCreate count on from 139, up to
    // kJoinPlayer with 144, so an insertion shifts the ones behind it. No button gives kSelected
    // or kJoinPlayer: the grid callbacks send them.
    enum EAnswer : u32 {
        kSelected = 3,
        kCreateNew = 118,
        kCreate = 139,
        kInvite,
        kUnsubscribe,
        kViewPlayers,
        kSetDefault,
        kJoinPlayer,
    };
    void ClearFields();
    CGameMenuFrame* SetUpCreate();
    CGameMenuFrame* SetUpAdd();
    CGameMenuFrame* SetUpSelect(bool canCancel);
    CGameMenuFrame* SetUpManage(CGameLeague& group);
    CFastStringInt FindFaults() const; // faults of the typed login and password

    CFastStringInt DialogManageGroup_Name;
    CFastString DialogManageGroup_Login, DialogManageGroup_Pass, DialogManageGroup_PassConfirm;
    // Set by a click in the group grid just before kSelected is sent, and moved out by
    // DialogSelectGroup.
    CMwNodRef<CGameLeague> Selected;
    // Set by a click on a member and moved out by TakeClickedMember, after the member dialog has
    // ended.
    CMwNodRef<CGameBuddy> ClickedMember;

private:
    void DialogSelectGroup_OnSelect();
    CGameControlGridCard* FindGroups() const
    {
        return FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogSelectGroup"), "GridGroups");
    }
};

// clang-format off
MW_PART_TABLE(CGroupDialogs, MenusPart<CGroupDialogs>) = { 0x350, {
    FIELD(DialogManageGroup_Name),
    FIELD(DialogManageGroup_Login),
    FIELD(DialogManageGroup_Pass),
    FIELD(DialogManageGroup_PassConfirm),
    ACTION(DialogSelectGroup_OnSelect),
    ANSWER(DialogSelectGroup_CreateNew, kCreateNew),
    ANSWER(DialogSelectGroup_Cancel, CDialogLayer::kCancel),
    ANSWER(DialogViewPlayersInGroup_Ok, CDialogLayer::kOk),
    ANSWER(DialogInviteToGroup_Add, CDialogLayer::kOk),
    ANSWER(DialogInviteToGroup_Cancel, CDialogLayer::kCancel),
    ANSWER(DialogManageGroup_Create, kCreate),
    ANSWER(DialogManageGroup_Invite, kInvite),
    ANSWER(DialogManageGroup_Unsubscribe, kUnsubscribe),
    ANSWER(DialogManageGroup_ViewPlayers, kViewPlayers),
    ANSWER(DialogManageGroup_SetDefault, kSetDefault),
} };
// clang-format on

void CGroupDialogs::ClearFields()
{
    // Selected and ClickedMember are left alone, since they are results that are collected later.
    DialogManageGroup_Name.clear();
    for (CFastString* text : { &DialogManageGroup_Login, &DialogManageGroup_Pass, &DialogManageGroup_PassConfirm })
        WipeText(*text);
}

// Gives one text with the faults of both fields, and an empty text means that none were found. The
// confirmation is not compared here, because joining a group has no such entry.
CFastStringInt CGroupDialogs::FindFaults() const
{
    return ToLines(FindLoginFaults(DialogManageGroup_Login)) + ToLines(FindPasswordFaults(DialogManageGroup_Pass));
}

// Forgets the data that depends on the player's groups, such as places in rankings, so that the game asks for this data
// again.
void InvalidateGroupData(CGameCtnApp& app, bool hasMembersChanged)
{
    // Joining or leaving a group passes true, which resets the fetch state of the zones in every
    // campaign that has scores. Creating a group passes false and leaves these rankings as they
    // are.
    if (hasMembersChanged)
        for (const auto& campaign : app.Scores->CollectCampaigns())
            if (CGameCampaignScores* const scores = campaign->CampaignScores.Get())
                for (SGameZoneScores& zone : scores->List.Zones) zone.Fetch = {};
    if (auto* const own = GetSignedInOrCurrentScores()) own->ClearZoneEntries();
    app.Menus->Part<CCardLeagues>().ResetLeagueCycle();
}

// Clears what the player types about a group when the dialog begins and when it ends.
class CTypedGroup {
public:
    // Clearing in both constructor and destructor covers every way out of a dialog, even a
    // coroutine destroyed while it waits. The fields are shared, so a nested object also clears
    // what the outer dialog had.
    explicit CTypedGroup(CGameCtnMenus& menus) : m_Menus(&menus) { menus.Part<CGroupDialogs>().ClearFields(); }
    CTypedGroup(const CTypedGroup&) = delete;
    ~CTypedGroup() { m_Menus->Part<CGroupDialogs>().ClearFields(); }

private:
    // A counted reference, so that the menus still exist when the destructor clears the fields.
    const CMwNodRef<CGameCtnMenus> m_Menus;
};

// Shows the frame and resumes the caller with the number of the answer: kOk, kCancel or one of
// EAnswer.
CMwRoutineOf<u32> Ask(CGameCtnApp& app, CGameMenuFrame* frame)
{
    return WaitForAnswer(app.Menus, app.Menus->ShowDialog(frame));
}

// Creating a group.

CGameMenuFrame* CGroupDialogs::SetUpCreate()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogCreateGroup");
    BindMenuControls(Menus, frame,
                     { { "ButtonCreate", "Dialog_OnValidate" },
                       { "ButtonCancel", "Dialog_OnCancel" },
                       { "EntryName", "DialogManageGroup_Name" },
                       { "EntryLogin", "DialogManageGroup_Login" },
                       { "EntryPass", "DialogManageGroup_Pass" },
                       { "EntryPassConfirm", "DialogManageGroup_PassConfirm" } });
    LimitNewAccountEntries(frame);
    return frame;
}

// Each fault is a line that ends with a line break, so the result can be joined with the other
// faults. An empty name gives just the first line, and "A|B" gives the second.
CFastStringInt FindNameFault(const CFastStringInt& name)
{
    if (name.empty()) return Translated(u"- No name given\n");
    if (name.find(u'|') != name.npos) return Translated(u"- Invalid group name. You cannot use '|' character\n");
    return {};
}

// Joining a group.

CGameMenuFrame* CGroupDialogs::SetUpAdd()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogAddGroup");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "Dialog_OnValidate" },
                       { "ButtonCancel", "Dialog_OnCancel" },
                       { "ButtonCreate", "DialogManageGroup_Create" },
                       { "EntryLogin", "DialogManageGroup_Login" },
                       { "EntryPass", "DialogManageGroup_Pass" } });
    // Keeps the player from typing more than an account login or password may hold. Other faults
    // are found when the dialog is confirmed.
    LimitEntry(frame, "EntryLogin", AccountFieldLimits.LoginMaxLength);
    LimitEntry(frame, "EntryPass", AccountFieldLimits.PasswordMaxLength);
    ShowLinkLabel(frame, "LabelCreate", "CreateGroup", u"Create");
    return frame;
}

// Choosing one of the player's groups.

CGameMenuFrame* CGroupDialogs::SetUpSelect(bool canCancel)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogSelectGroup");
    BindMenuControls(Menus, frame,
                     { { "ButtonCreate", "DialogSelectGroup_CreateNew" },
                       { "ButtonCancel", "DialogSelectGroup_Cancel", { .IsHidden = !canCancel } } });
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    // Without a master server the dialog still opens, but its grid is not filled.
    if (CGameControlGridCard* const grid = FindGroups(); grid && server) {
        grid->SetSelectCallback({ *this, &CGroupDialogs::DialogSelectGroup_OnSelect });
        // The cards come straight from the list of subscribed groups, so DialogSelectGroup makes
        // sure of that list before it calls this method.
        grid->Setup(CGameControlGrid::kLocalItems,
                    MakeCardManager([](CMwNod*) -> CFastString { return "Group"; }).Get(),
                    server->SubscribedGroupsManager->GetLeagues());
    }
    return frame;
}

void CGroupDialogs::DialogSelectGroup_OnSelect()
{
    CMwNod* const group = GetFocusedNod(FindGroups());
    // With no focused card there is nothing to choose, and the dialog stays open.
    if (!group) return;
    // The cast relies on SetUpSelect, which fills this grid with leagues and nothing else.
    Selected = static_cast<CGameLeague*>(group);
    // Has to follow the assignment, because the waiting dialog takes Selected as soon as it sees
    // this answer.
    Menus.Answer(kSelected);
}

// Managing one group.

CGameMenuFrame* CGroupDialogs::SetUpManage(CGameLeague& group)
{
    const bool hasDefaults = IsOfferedOnline("GroupsDefaultGroup");
    // Needs an account, which DialogManageGroup checks before each call.
    const bool isDefault = GetSignedInOrCurrentAccount()->DefaultGroupLogin == group.Login;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogManageGroup");
    SetControlVisible(FindControlByName(frame, "LabelDefaultGroup"), hasDefaults && isDefault);
    // If default groups are offered and this group is the default, its label shows and
    // ButtonSetDefault is visible but disabled. If they are not offered, both are hidden.
    BindMenuControls(
        Menus, frame,
        { { "ButtonView", "DialogManageGroup_ViewPlayers" },
          { "ButtonInvite", "DialogManageGroup_Invite" },
          { "ButtonUnsubscribe", "DialogManageGroup_Unsubscribe" },
          { "ButtonSetDefault", "DialogManageGroup_SetDefault", { .IsHidden = !hasDefaults, .IsDisabled = isDefault } },
          { "ButtonCancel", "Dialog_OnCancel" } });
    if (auto* const card = FindNamed<CGameControlCard>(frame, "CardGroup")) {
        // The card merely displays the group here, so it can be neither selected nor edited.
        card->SetSelectionEnabled(false);
        card->SetDisplayedNod(&group);
        card->SetReadOnly(true);
    }
    return frame;
}

} // namespace

CMwRoutine DialogCreateGroup(CGameCtnApp& app)
{
    if (!app.Menus) co_return;
    auto& dialogs = app.Menus->Part<CGroupDialogs>();
    // Lives outside the loop, so that the typed text survives a failed attempt and the player can
    // correct it.
    const CTypedGroup typed(*app.Menus);
    while (co_await Ask(app, dialogs.SetUpCreate()) == CDialogLayer::kOk) {
        // The faults are added up, so a missing name and a wrong confirmation appear in the same
        // message.
        CFastStringInt faults = FindNameFault(dialogs.DialogManageGroup_Name) + dialogs.FindFaults();
        if (dialogs.DialogManageGroup_Pass != dialogs.DialogManageGroup_PassConfirm)
            faults += Translated(u"- Password doesn't match confirmation\n");
        if (!faults.empty()) {
            co_await ShowMessage(app.BasicDialogs, Translated(u"Cannot create the group:\n") + faults);
            continue;
        }
        // A failed creation leads back to the dialog with the fields still filled.
        if (!co_await DoCreateAGroup(app, dialogs.DialogManageGroup_Name, dialogs.DialogManageGroup_Login,
                                     dialogs.DialogManageGroup_Pass))
            continue;
        InvalidateGroupData(app, false);
        co_return;
    }
}

CMwRoutine DialogAddGroup(CGameCtnApp& app)
{
    if (!app.Menus) co_return;
    auto& dialogs = app.Menus->Part<CGroupDialogs>();
    const CTypedGroup typed(*app.Menus);
    for (;;) {
        const u32 answer = co_await Ask(app, dialogs.SetUpAdd());
        if (answer == CGroupDialogs::kCreate) {
            // The nested dialog clears the shared fields when it begins and ends, so the player
            // comes back to empty entries for login and password.
            co_await DialogCreateGroup(app);
            continue;
        }
        if (answer != CDialogLayer::kOk) co_return;
        if (const CFastStringInt faults = dialogs.FindFaults(); !faults.empty()) {
            co_await ShowMessage(app.BasicDialogs, Translated(u"Cannot try to subscribe to group:\n") + faults);
            continue;
        }
        if (!co_await DoSubscribeToGroup(app, dialogs.DialogManageGroup_Login, dialogs.DialogManageGroup_Pass))
            continue;
        // The player is now a member, so the rankings by group have to be fetched again as well.
        InvalidateGroupData(app, true);
        co_return;
    }
}

// Gives the chosen group, or null if the menus are missing or the player leaves without a choice.
CMwRoutineOf<CMwNodRef<CGameLeague>> DialogSelectGroup(CGameCtnApp& app, bool canCancel)
{
    if (!app.Menus) co_return {};
    auto& dialogs = app.Menus->Part<CGroupDialogs>();
    for (;;) {
        // Stands inside the loop, because the player may come back from creating a group and the
        // list has to be ensured again before it is shown.
        co_await EnsureSubscribedGroups(app);
        const u32 answer = co_await Ask(app, dialogs.SetUpSelect(canCancel));
        // Moving the group out leaves Selected null, so the menu part does not hold on to it and a
        // later call cannot return it by mistake.
        if (answer == CGroupDialogs::kSelected) co_return std::exchange(dialogs.Selected, {});
        if (answer != CGroupDialogs::kCreateNew) co_return {};
        co_await DialogCreateGroup(app);
    }
}

// Requires app.Menus, which DialogManageGroup has checked. The group is taken by value, so the
// coroutine holds its own reference while it waits.
CMwRoutine DialogInviteToGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group)
{
    auto& dialogs = app.Menus->Part<CGroupDialogs>();
    CGameMenuFrame* const frame = app.Menus->FindDialog("FrameDialogInviteToGroup");
    const CTypedGroup typed(*app.Menus);
    BindMenuControls(*app.Menus, frame,
                     { { "ButtonAdd", "DialogInviteToGroup_Add" },
                       { "ButtonCancel", "DialogInviteToGroup_Cancel" },
                       { "EntryLogin", "DialogManageGroup_Login" } });
    // A failed invitation shows the frame again with the login still in its entry. Success or
    // another answer ends the dialog.
    while (co_await Ask(app, frame) == CDialogLayer::kOk)
        if (co_await DoInviteToGroup(app, dialogs.DialogManageGroup_Login, group, false)) co_return;
}

CMwRoutine DialogManageGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group)
{
    if (!app.Menus || !group) co_return;
    // Checked in every round, since the account can change while a dialog waits and SetUpManage
    // reads from it.
    while (GetSignedInOrCurrentAccount()) {
        const u32 answer = co_await Ask(app, app.Menus->Part<CGroupDialogs>().SetUpManage(*group));
        if (answer == CGroupDialogs::kInvite)
            co_await DialogInviteToGroup(app, group);
        else if (answer == CGroupDialogs::kViewPlayers) {
            co_await DialogViewPlayersInGroup(app, group);
            // The player has picked a member to join, so this dialog must close too and leave the
            // result for its caller.
            if (app.Menus->MenuResult == EMenuResult::JoinPlayer) co_return;
        } else if (answer == CGroupDialogs::kSetDefault)
            co_await SetAsDefaultGroup(app, group);
        else if (answer != CGroupDialogs::kUnsubscribe)
            co_return;
        else if (co_await DoUnsubscribeFromGroup(app, group)) {
            InvalidateGroupData(app, true);
            co_return;
        }
    }
}

// The members of a group.

namespace {

// Receives the callbacks of the member grid and its cards. It is a separate counted object, so the
// callbacks have a target that CMemberList can own.
struct SMemberCards : CMwNod {
    // Removes "ButtonRemove", because the player cannot remove members from a group. Also removes "ButtonSendMessage"
    // if the player is not connected to the master server.
    void OnCardCreated(CControlBase* card)
    {
        auto* const buddy = NodAs<CGameControlCardBuddy>(card);
        if (!buddy) return;
        // Read when the card is created, so a card made while offline stays without its message
        // button.
        const bool isOnline = CurrentGame().IsConnectedToMasterServer;
        const auto remove = [card](const char* name) {
            if (CControlBase* button = FindControlByName(card, name)) button->GetParent()->RemoveControl(*button);
        };
        remove("ButtonRemove");
        if (!isOnline) return remove("ButtonSendMessage");
        buddy->SendMessageCallback = { *this, &SMemberCards::WriteToPlayer };
    }
    void WriteToPlayer(CGameBuddy* player)
    {
        if (player && App) App->OpenMessenger(player->Login);
    }
    void OnPick()
    {
        const CMwNodRef<CGameBuddy> player = static_cast<CGameBuddy*>(GetFocusedNod(Grid.Get()));
        // A member without a server cannot be joined, so the click is ignored and the list stays
        // open.
        if (!player || !App || !player->Server) return;
        App->Menus->SelectedName = player->Login;
        // Keeps the clicked member itself, too. The login in `SelectedName` is only looked up among the player's
        // friends, and few members are friends.
        App->Menus->Part<CGroupDialogs>().ClickedMember = player;
        // Sent last, because the waiting dialog goes on to use the name and the member stored
        // above.
        App->Menus->Answer(CGroupDialogs::kJoinPlayer);
    }

    CMwNodLink<CGameCtnApp> App;
    CMwNodLink<CGameControlGridCard> Grid;
};

// Makes the grid ask the master server for its pages, as long as this object lives.
class CMemberList {
public:
    CMemberList(CGameCtnApp& app, CGameMenuFrame* frame, const CGameLeague& group)
        : m_Grid(FindNamed<CGameControlGridCard>(frame, "GridPlayers"))
    {
        const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
        // Without a grid or a master server nothing is set up, and the dialog opens with no member
        // list requested.
        if (!m_Grid || !server) return;
        m_Cards->App = &app;
        m_Cards->Grid = m_Grid;
        const auto cards = MakeCardManager([](CMwNod* nod) -> CFastString {
            // Nods that are not buddies get an empty card name.
            return nod && nod->IsKindOf(ClassIdOf<CGameBuddy>) ? "PlayerInGroup" : "";
        });
        cards->CardCreatedCallback = { *m_Cards, &SMemberCards::OnCardCreated };
        m_Grid->SetSelectCallback({ *m_Cards, &SMemberCards::OnPick });
        m_Grid->Setup(CGameControlGrid::kRemoteItems, cards.Get());
        // The group's login tells the server whose members to list. Parameters and pool have to be
        // in place before GoToFirstPage asks for the first page.
        m_Grid->SetRemoteParams({ { "g", group.Login } });
        m_Grid->SetRemotePool(server->GetRemotePool("PlayersInGroup"));
        m_Grid->GoToFirstPage(true);
    }
    CMemberList(const CMemberList&) = delete;
    ~CMemberList()
    {
        if (!m_Grid) return;
        // The grid belongs to the menu frame and outlives this object, so it is detached from the
        // pool and emptied. Otherwise the next group could open with these members.
        m_Grid->ClearRemotePool();
        m_Grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    }

private:
    const CMwNodLink<CGameControlGridCard> m_Grid;
    // Destroyed after the destructor's body has run, so the callbacks keep their target while the
    // grid is being emptied.
    const CMwNodRef<SMemberCards> m_Cards = new SMemberCards;
};

} // namespace

// Hands the member over once, and a second call gives null until another member is clicked.
CMwNodRef<CGameBuddy> TakeClickedMember(CGameCtnMenus& menus)
{
    return std::exchange(menus.Part<CGroupDialogs>().ClickedMember, {});
}

CMwRoutine DialogViewPlayersInGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group)
{
    CGameMenuFrame* const frame = app.Menus->FindDialog("FrameDialogViewPlayersInGroup");
    BindMenuControls(*app.Menus, frame, { { "ButtonOk", "DialogViewPlayersInGroup_Ok" } });
    // Must be a named object that lives across the wait, since the grid can load further pages
    // only while it exists.
    const CMemberList members(app, frame, *group);
    // Closing with ButtonOk leaves MenuResult untouched, and DialogManageGroup then shows its own
    // dialog again.
    if (co_await Ask(app, frame) == CGroupDialogs::kJoinPlayer) app.Menus->MenuResult = EMenuResult::JoinPlayer;
}
