/*
 * Tests the dialogs for profiles, sign-in, accounts and groups by pressing named buttons in menus
 * that are built from short texts. A dialog is a routine: Resume lets it run until it waits for
 * the player, and returns true while it is still waiting. A test therefore resumes the dialog to
 * show its frame, writes members or presses a button, and then resumes again or takes the answer
 * with ResultOf. Messages and yes-no questions appear in a second menu,
 * Game->BasicDialogs->Dialogs, so the frame of the dialog stays shown beneath them.
 */
#include "control/entry.h"
#include "core/commands/clock.h"
#include "game/application/avatars.h"
#include "game/application/profiles/profiles.h"
#include "game/cards/kinds/profile.h"
#include "game/dialogs/player/add_buddy.h"
#include "game/dialogs/player/group_dialogs.h"
#include "game/dialogs/player/new_account.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/scores/league.h"
#include "net/master/account_rules.h"
#include "system/packs/pack_desc.h"
#include "tests/online_menus.h"

namespace {

using SAnswer = CGameCtnApp::SProfileAnswer;
using SLogin = CGameCtnApp::SLogin;

// Gives each test a fresh dialog menu whose frames hold the controls that the tests press or read.
// The two grids are added afterwards, because they need card types that have been registered
// first.
struct PlayerDialogs : testing::Test, SOnlineMenus {
    PlayerDialogs()
    {
        AddCardType("Profile", ClassIdOf<CGameControlCardProfile>,
                    { "ButtonSelection", "ButtonChooseProfile", "ButtonRemove", "ButtonConnect" });
        AddCardType("Avatar", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
        Menus->Dialogs = NewMenu(R"(FrameDialogChooseProfile: Button ButtonAddProfile, Button ButtonCancel
            FrameDialogCreateProfile: Button ButtonOk, Button ButtonCancel, Button ButtonAvatar, Label LabelAvatar
            FrameDialogChooseAvatar: Button ButtonCancel, Label LabelWarning
            FrameDialogConnect: Button ButtonConnect, Button ButtonForgotPassword, Button ButtonCancel, Entry EntryLogin
            FrameDialogMailAccount: Button ButtonOk, Button ButtonCancel
            FrameDialogRegisterAccountChoice: Button ButtonCreateNewAccount, Button ButtonUseExistingAccount, Button ButtonOffline
            FrameDialogChangePassword: Button ButtonOk, Button ButtonCancel)");
        Profiles = &AddGrid(Menus->FindDialog("FrameDialogChooseProfile"), "GridProfiles");
        Avatars = &AddGrid(Menus->FindDialog("FrameDialogChooseAvatar"), "GridAvatars");
    }
    // Returns the text of the message that is shown, and closes the message.
    CFastStringInt TakeMessage()
    {
        const CMwNodRef<CGameMenu>& menu = Game->BasicDialogs->Dialogs;
        // An empty text stands for no message, so a test can compare with u"" to check that none
        // has appeared.
        if (GetShown(menu) != "FrameMessage") return u"";
        const CFastStringInt text = TextOf(*menu->GetCurrentFrame(), "LabelMessage");
        Press(menu, "ButtonOk");
        return text;
    }

    // Both belong to the menu built in the constructor. A test that replaces Menus->Dialogs must
    // not use them afterwards.
    CGameControlGridCard *Profiles, *Avatars;
};

} // namespace

TEST_F(PlayerDialogs, ProfileCardsSelectDeleteOrReconnectAProfile)
{
    // Ann gets card 0 and Bob gets card 1, so the presses on card 1 below have to return Bob.
    const CMwNodRef<CGamePlayerProfile> ann = CreatePlayerProfile(*Game, u"Ann"),
                                        bob = CreatePlayerProfile(*Game, u"Bob");
    const struct {
        const char *Button, *Answer; // `Answer`: the button to press in the question that follows `Button`
        SAnswer::EKind Kind;
        const char16_t* Refusal = nullptr; // the message if the caller does not allow the action
    } cases[] = {
        { "ButtonSelection", nullptr, SAnswer::Select },
        { "ButtonChooseProfile", nullptr, SAnswer::Select },
        { "ButtonRemove", "ButtonYes", SAnswer::Delete, u"You cannot remove a profile from here." },
        { "ButtonConnect", "ButtonYes", SAnswer::TakeOtherAccount, u"You cannot reconnect a profile from here." },
    };
    for (const auto& [button, answer, kind, refusal] : cases) {
        SCOPED_TRACE(button);
        // Both permissions are granted here, so that removing and reconnecting lead to a question
        // instead of a refusal.
        auto dialog = Game->DialogChooseProfile({ .CanTakeOtherAccount = true, .CanDelete = true });
        ASSERT_TRUE(dialog.Resume());
        // An action with a question is tried twice. For "ButtonRemove", the first round answers
        // "ButtonNo" and the dialog must go on waiting; the second answers "ButtonYes" and leaves
        // the loop with the dialog ready to finish. An action without a question has a null
        // `answer`, so its card is pressed once and the loop ends.
        for (const char* reply : { "ButtonNo", answer }) {
            if (!answer) reply = nullptr;
            PressOnCard(*Profiles, 1, button);
            if (!reply) break;
            EXPECT_TRUE(dialog.Resume());
            Press(Game->BasicDialogs->Dialogs, reply);
            // After the final answer the dialog is not resumed here, because ResultOf below runs
            // it to its end.
            if (reply != answer) EXPECT_TRUE(dialog.Resume());
            EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogChooseProfile");
        }
        const SAnswer chosen = ResultOf(std::move(dialog));
        EXPECT_EQ(chosen.Kind, kind);
        EXPECT_EQ(chosen.Profile, bob);
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
        if (!refusal) continue;
        // Default options withhold both permissions. The same button must then show the refusal
        // instead of the question, and the dialog must stay open afterwards.
        dialog = Game->DialogChooseProfile({});
        ASSERT_TRUE(dialog.Resume());
        PressOnCard(*Profiles, 1, button);
        EXPECT_EQ(TakeMessage(), refusal);
        EXPECT_TRUE(dialog.Resume());
    }

    // The profile disappears while the question about it is still open. The late "ButtonYes" must
    // not yield a Delete answer for a profile that no longer exists.
    auto dialog = Game->DialogChooseProfile({ .CanDelete = true });
    dialog.Resume();
    PressOnCard(*Profiles, 1, "ButtonRemove");
    dialog.Resume();
    DeletePlayerProfile(*Game, *bob);
    Press(Game->BasicDialogs->Dialogs, "ButtonYes");
    EXPECT_EQ(ResultOf(std::move(dialog)).Kind, SAnswer::GoOn) << "the other player is gone already";
}

TEST_F(PlayerDialogs, NicknameTypedOnAProfileCardIsSaved)
{
    // Bob needs a best time on a cached map, because his name then also appears in the solo scores
    // of that map. Ann has no time there, so exactly one score is expected.
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->MapIdent.Id = CMwId("uid");
    map->MapType = u"Race";
    MapInfoCache().AddToCache(*map);
    CreatePlayerProfile(*Game, u"Ann");
    const CMwNodRef<CGamePlayerProfile> bob = CreatePlayerProfile(*Game, u"Bob");
    bob->BindTitle("Race");
    bob->GameScores->Maps.Get(map->MapIdent)->BestTime = 50000;
    auto dialog = Game->DialogChooseProfile({});
    ASSERT_TRUE(dialog.Resume());
    // Writing the member stands for typing in the card. The score must carry the new name at once,
    // while the dialog is still open.
    WriteMember(*Profiles->GetCard(1), "StrNickName", CFastStringInt(u"Bobby"));
    ASSERT_EQ(map->SoloScores.size(), 1u);
    EXPECT_EQ(map->SoloScores[0]->GetName(), u"Bobby");
    // Cancelling ends the choice of a profile but does not take back the new nickname.
    Press(Menus->Dialogs, "ButtonCancel");
    EXPECT_EQ(ResultOf(std::move(dialog)).Kind, SAnswer::Cancel);
    LoadPlayerProfiles(*Game);
    // The profile is still found as "bob" after the change, so the nickname is separate from the
    // name that identifies the profile.
    CGamePlayerProfile* const saved = FindPlayerProfile(*Game, "bob");
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->EnsureAccountSettings().NickName, u"Bobby");
}

TEST_F(PlayerDialogs, NewProfileIsNamedInTheDialogOrByTheCaller)
{
    // The cases differ in who creates the profile. With CreatesInDialog false the answer is Add
    // and the caller does the rest; with true a second dialog asks for the name, and cancelling
    // that one gives GoOn rather than Cancel.
    const struct {
        bool CreatesInDialog;
        const char* Button; // the button to press in the dialog that follows
        SAnswer::EKind Kind;
    } cases[] = { { false, nullptr, SAnswer::Add },
                  { true, "ButtonOk", SAnswer::Create },
                  { true, "ButtonCancel", SAnswer::GoOn } };
    for (const auto& [createsInDialog, button, kind] : cases)
        for (const char16_t* name : { u"", u"Eve" }) {
            auto dialog =
                Game->DialogChooseProfile({ .NickName = name, .CanAdd = true, .CreatesInDialog = createsInDialog });
            // An empty name makes the dialog show the list first, where the add button is pressed.
            // With "Eve" the list is skipped, so the case without a button finishes with no screen
            // at all.
            if (!*name) {
                ASSERT_TRUE(dialog.Resume());
                Press(Menus->Dialogs, "ButtonAddProfile");
            }
            if (button) {
                ASSERT_TRUE(dialog.Resume());
                // The field must start with the name from the caller. "Zoe", typed in the round
                // before, would show up here if the dialog did not reset it.
                EXPECT_EQ(Menus->SelectedNickname, name);
                Menus->SelectedNickname = u"Zoe";
                Press(Menus->Dialogs, button);
            }
            EXPECT_EQ(ResultOf(std::move(dialog)).Kind, kind);
        }
    auto dialog = Game->DialogChooseProfile({});
    dialog.Resume();
    Press(Menus->Dialogs, "ButtonCancel");
    EXPECT_EQ(ResultOf(std::move(dialog)).Kind, SAnswer::Cancel);
    // Without the frame in the menu no button could ever be pressed, so the dialog has to cancel
    // by itself instead of waiting forever.
    Menus->Dialogs = NewMenu("");
    EXPECT_EQ(ResultOf(Game->DialogChooseProfile({})).Kind, SAnswer::Cancel) << "nobody sees it";
}

TEST_F(PlayerDialogs, CreateProfileDialogAsksForNicknameAndAvatar)
{
    // No avatar file exists yet, so the avatar button must lead to a message instead of an empty
    // grid.
    auto dialog = Game->DialogCreateProfile(u"Al");
    dialog.Resume();
    Press(Menus->Dialogs, "ButtonAvatar");
    dialog.Resume();
    EXPECT_EQ(TakeMessage(), u"No avatar images available.");
    for (const char* name : { "Cat", "Dog" }) Disk.Write(std::string("user/Skins/Avatars/") + name + ".tga", name);
    // The text has six characters, but the four of the colour code do not count. The two that
    // remain are below the minimum of three.
    dialog = Game->DialogCreateProfile(u"$f00Al"); // a name in red
    dialog.Resume();
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(TakeMessage(), u"Your nickname must be at least 3 characters long.");
    Menus->SelectedNickname = u"Ali";
    // The first Resume lets the dialog deal with the previous step and wait again; the second one
    // reacts to the avatar button and opens the grid.
    const auto openAvatars = [&] {
        EXPECT_TRUE(dialog.Resume());
        Press(Menus->Dialogs, "ButtonAvatar");
        EXPECT_TRUE(dialog.Resume());
        EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogChooseAvatar");
    };
    openAvatars();
    PressOnCard(*Avatars, 1, "ButtonSelection");
    openAvatars();
    Press(Menus->Dialogs, "ButtonCancel");
    EXPECT_TRUE(dialog.Resume());
    Press(Menus->Dialogs, "ButtonOk");
    const SAnswer answer = ResultOf(std::move(dialog));
    EXPECT_EQ(answer.Kind, SAnswer::Create);
    EXPECT_EQ(answer.NickName, u"Ali");
    EXPECT_EQ(answer.AvatarName, GetAvatarFid(*Game, 1)->Name) << "the one before the cancelled choice";
}

// Signing in.

TEST_F(PlayerDialogs, LoginsFollowTheRulesOfTheServer)
{
    constexpr const char16_t *kLoginChars =
                                 u"Your login must contain only valid characters: a-z, A-Z, 0-9 or ._- characters.",
                             *kPasswordChars = u"Your password must contain only valid characters.";
    // The lengths lie on both sides of the limits: logins of 3 and 25 characters pass, 26 fails,
    // and passwords of 4 and 11 fail. "a@" is too short as well, yet it must report the bad
    // character, so characters are checked before the length. The password that ends in a
    // non-ASCII letter shows the same order.
    const struct {
        std::string Login, Password;
        CFastStringInt Fault;
    } cases[] = {
        { "ab", "secret", u"Your login must contain between 3 to 25 characters." },
        { "abc", "secret", u"" },
        { std::string(25, 'a'), "secret", u"" },
        { std::string(26, 'a'), "secret", u"Your login must contain between 3 to 25 characters." },
        { "a b", "secret", kLoginChars },
        { "a@", "secret", kLoginChars },
        { "Zo\xC3\xA9", "secret", kLoginChars },
        { "abc", "Zo\xC3\xA9", kPasswordChars },
        { "abc", "four", u"Your password must contain between 5 to 10 characters." },
        { "abc", "elevenchars", u"Your password must contain between 5 to 10 characters." },
    };
    for (const auto& [login, password, fault] : cases) {
        SCOPED_TRACE(login + ' ' + password);
        // With SLogin::Connect the dialog tries the given login without asking. It shows its frame
        // only if there is a fault, while SLogin::Cancel makes it wait for the button in each
        // case.
        for (const bool connectsAtOnce : { false, true }) {
            auto dialog = Game->DialogConnect(
                { .Answer = connectsAtOnce ? SLogin::Connect : SLogin::Cancel, .Login = login, .Password = password },
                false, true);
            if (!connectsAtOnce || !fault.empty()) {
                ASSERT_TRUE(dialog.Resume());
                EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogConnect");
            }
            if (!connectsAtOnce) Press(Menus->Dialogs, "ButtonConnect");
            EXPECT_EQ(TakeMessage(), fault);
            // A fault leaves the dialog open after its message, so the test has to cancel it. The
            // answer still holds the login as it was given.
            if (!fault.empty()) {
                EXPECT_TRUE(dialog.Resume());
                Press(Menus->Dialogs, "ButtonCancel");
            }
            const SLogin answer = ResultOf(std::move(dialog));
            EXPECT_EQ(answer.Answer, fault.empty() ? SLogin::Connect : SLogin::Cancel);
            EXPECT_EQ(answer.Login, login);
            // The password must be gone from the menus after success as well as after cancelling.
            EXPECT_EQ(Member<CFastString>(*Menus, "TempPassword"), "");
        }
    }
    // The limits live outside the fixture, so the former ones are kept and put back below. No
    // ASSERT may stand in between, because its early return would leave the changed limits to
    // later tests. "abc" passes the usual minimum of 3 but fails the 4 set here.
    const SAccountFieldLimits usual = std::exchange(AccountFieldLimits, { .LoginMinLength = 4, .LoginMaxLength = 8 });
    auto dialog = Game->DialogConnect({ .Answer = SLogin::Connect, .Login = "abc", .Password = "secret" }, false, true);
    dialog.Resume();
    // The entry must take its maximum from the changed limits too, not just the check after
    // typing.
    EXPECT_EQ(FindNamed<CControlEntry>(Menus->Dialogs->GetCurrentFrame(), "EntryLogin")->MaxLength, 8u);
    EXPECT_EQ(TakeMessage(), u"Your login must contain between 4 to 8 characters.");
    Press(Menus->Dialogs, "ButtonForgotPassword");
    EXPECT_EQ(ResultOf(std::move(dialog)).Answer, SLogin::ForgotPassword);
    AccountFieldLimits = usual;

    Game->Game.IsDedicatedServer = true; // on a server there is nobody to ask, so the dialog answers at once
    // "four" is below the minimum of five characters. With nobody to correct it, the answer must
    // be Cancel, without a frame that would wait for a button.
    for (const char* password : { "four", "secret" }) {
        const bool isValid = password == std::string("secret");
        const SLogin answer = ResultOf(
            Game->DialogConnect({ .Answer = SLogin::Connect, .Login = "abc", .Password = password }, false, true));
        EXPECT_EQ(answer.Answer, isValid ? SLogin::Connect : SLogin::Cancel);
    }
}

TEST_F(PlayerDialogs, PasswordMailCannotBeRequestedAgainTooSoon)
{
    // Returns the dialog right after the button was pressed, before it has reacted. The caller
    // decides whether to resume it once or to run it to its end.
    const auto ask = [&](const char* address) {
        auto dialog = Game->DialogMailAccount({ .Login = "ann" }, true);
        dialog.Resume();
        WriteMember(*Menus, "TempEMail", CFastString(address));
        Press(Menus->Dialogs, "ButtonOk");
        return dialog;
    };
    auto dialog = ask("");
    EXPECT_EQ(TakeMessage(), u"Your email must be defined.");
    // The first valid request succeeds. The next call of `ask` makes a new dialog and is still
    // refused, so the time of the last request must outlive the dialog that made it.
    const auto wish = ResultOf(ask("ann@a.fr"));
    ASSERT_TRUE(wish);
    EXPECT_EQ(wish->Login + ' ' + wish->EMail, "ann ann@a.fr");
    dialog = ask("ann@a.fr");
    EXPECT_TRUE(dialog.Resume()) << "too soon";
    // The refusal is silent: the dialog just keeps waiting and shows no message.
    EXPECT_EQ(TakeMessage(), u"");
    Frames(500);
    EXPECT_TRUE(ResultOf(ask("ann@a.fr")));

    // Moves the 32-bit clock close to its end. Two steps of 0x7FFFF000 add 0xFFFFE000, and steps
    // of 1000 then lead past 0xFFFFF800, which is 2048 before the clock starts again at 0.
    Core->SetFixedStep(true, 0x7FFFF000);
    for (int i = 0; i < 2; ++i) Core->Frame();
    Core->SetFixedStep(true, 1000);
    while (MwGetTime(EMwClock::Computer) < 0xFFFFF800) Core->Frame();
    // This request is made just before the clock wraps, so the waiting time that follows spans the
    // wrap.
    EXPECT_TRUE(ResultOf(ask("ann@a.fr")));
    for (const bool isAccepted : { false, true }) {
        // Three frames add 3000, more than the 2048 that were left, so the clock is now a small
        // number. Unsigned subtraction still gives the time passed: from 0xFFFFF800 to 952 it is
        // 3000. The wait must not be over after the first three frames, but must be after six.
        for (int i = 0; i < 3; ++i) Core->Frame();
        EXPECT_LT(MwGetTime(EMwClock::Computer), 10000u) << "the clock has begun anew";
        // Resume returns true while the dialog waits, which here means a refusal. Hence the result
        // must be the opposite of `isAccepted`.
        EXPECT_NE(ask("ann@a.fr").Resume(), isAccepted);
    }
}

TEST_F(PlayerDialogs, ChangePasswordDialogReturnsTheTypedPasswords)
{
    for (const char* button : { "ButtonOk", "ButtonCancel" }) {
        auto dialog = Game->DialogChangePassword();
        dialog.Resume();
        WriteMember(*Menus, "OnlineAccount_Pass", CFastString("former"));
        WriteMember(*Menus, "OnlineAccount_PassNew", CFastString("newer"));
        // The new password and its confirmation differ, and the dialog still returns both
        // unchanged. Comparing them is left to its caller.
        WriteMember(*Menus, "OnlineAccount_PassConfirm", CFastString("never"));
        Press(Menus->Dialogs, button);
        const auto change = ResultOf(std::move(dialog));
        // Cancelling gives an empty optional, so the passwords can be read only after "ButtonOk".
        ASSERT_EQ(change.has_value(), button == std::string("ButtonOk"));
        if (change) EXPECT_EQ(change->Former + change->New + change->Confirmation, "formernewernever");
        EXPECT_EQ(Member<CFastString>(*Menus, "OnlineAccount_PassNew"), "") << "nobody else reads it";
    }
}

TEST_F(PlayerDialogs, OfferNewAccountExistingAccountOrOffline)
{
    // At most one of the two flags is set. The existing account is the answer in which both are
    // false.
    const struct {
        const char* Button;
        bool CreatesNew, IsOffline;
    } cases[] = { { "ButtonCreateNewAccount", true, false },
                  { "ButtonUseExistingAccount", false, false },
                  { "ButtonOffline", false, true } };
    for (const auto& [button, createsNew, isOffline] : cases) {
        auto dialog = Game->DialogRegisterAccountChoice(true);
        dialog.Resume();
        Press(Menus->Dialogs, button);
        const auto choice = ResultOf(std::move(dialog));
        EXPECT_EQ(choice.CreatesNew, createsNew);
        EXPECT_EQ(choice.StaysOffline, isOffline);
    }
    const auto dialog = Game->DialogRegisterAccountChoice(false);
    // Holds both for a frame without the button and for one in which the button is hidden.
    EXPECT_FALSE(Find(Menus->Dialogs, "ButtonOffline") && Find(Menus->Dialogs, "ButtonOffline")->GetIsVisible());
}

TEST_F(PlayerDialogs, CloseWhenTheirRoutineIsDestroyed)
{
    const CNewAccountPages pages(Menus.Get());
    const CMwNodRef<CGameLeague> group = new CGameLeague;
    const CGameCtnApp::SRaceSummary summary{ .FormerMedal = EMedal::None, .Medal = EMedal::Gold };
    // Turns routines with different result types into plain ones, so that one table can hold them;
    // the result is dropped. The parameter is taken by value, because it then lives in the frame
    // of the coroutine. A reference could dangle once the call has returned.
    const auto run = []<class T>(CMwRoutineOf<T> routine) -> CMwRoutine { co_await std::move(routine); };
    // The table stores functions instead of routines, because each dialog is started twice, with a
    // different menu each time.
    const std::pair<const char*, std::function<CMwRoutine()>> cases[] = {
        { "FrameDialogOnlineAccount", [&] { return run(pages.DialogOnlineAccount()); } },
        { "FrameDialogOnlineAccountPersonnal", [&] { return run(pages.DialogOnlineAccountPersonnal()); } },
        { "FrameDialogOnlineAccountInfo", [&] { return ShowDialogOnlineAccountInfo(Menus.Get(), {}); } },
        { "FrameDialogCreateGroup", [&] { return DialogCreateGroup(*Game); } },
        { "FrameDialogAddGroup", [&] { return DialogAddGroup(*Game); } },
        { "FrameDialogSelectGroup", [&] { return run(DialogSelectGroup(*Game, true)); } },
        { "FrameDialogManageGroup", [&] { return DialogManageGroup(*Game, group); } },
        { "FrameDialogInviteToGroup", [&] { return DialogInviteToGroup(*Game, group); } },
        { "FrameDialogViewPlayersInGroup", [&] { return DialogViewPlayersInGroup(*Game, group); } },
        { "FrameDialogAddBuddy", [&] { return DialogAddOrInviteBuddy(*Game, false); } },
        { "FrameDialogMailBuddy", [&] { return DialogAddOrInviteBuddy(*Game, true); } },
        { "FrameDialogReward", [&] { return Game->DialogEndRaceSummary(summary); } },
    };
    for (const auto& [frame, ask] : cases) {
        SCOPED_TRACE(frame);
        Menus->Dialogs = NewMenu("");
        CMwRoutine routine = ask();
        // A menu without the frame must make the dialog end by itself. It may take some frames to
        // do so, and the limit of 200 keeps a dialog that waits forever from hanging the test.
        for (int i = 0; i < 200 && routine.Resume(); ++i) Frame();
        EXPECT_FALSE(routine.Resume()) << "the screen lacks it";
        // The frame now exists but has a single button, so the dialogs also have to cope with
        // controls they do not find.
        Menus->Dialogs = NewMenu(std::string(frame) + ": Button ButtonOk");
        routine = ask();
        EXPECT_TRUE(routine.Resume());
        EXPECT_EQ(GetShown(Menus->Dialogs), frame);
        // Assigning an empty routine destroys the suspended one in the middle of its wait. Its
        // local objects are destroyed with it, and this must hide the frame, or the dialog would
        // stay on screen with nobody to answer it.
        routine = {};
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
    }
}
