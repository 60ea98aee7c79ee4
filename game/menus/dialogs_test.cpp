/*
 * Runs CGameDialogs on a small menu built from text and checks which answer each dialog gives,
 * when its callback runs and what stays on screen afterwards. A test opens a dialog through one of
 * the Do functions or a routine, keeps the returned answer, presses buttons by name and then reads
 * the answer again. An answer is None while the dialog is open and can still be read after the
 * dialog has gone. The fixture owns the game, the menu context and the dialogs, while COwner
 * receives callbacks and logs the state it finds at that moment. Tests of the file dialogs also
 * write real files and must call CreateUserFolders before they open a dialog.
 */
#include "game/menus/dialogs.h"

#include "control/button.h"
#include "control/entry.h"
#include "control/label.h"
#include "control/lists/grid.h"
#include "control/lists/list_card.h"
#include "control/lookup.h"
#include "control/style/style_sheet.h"
#include "game/current_game.h"
#include "game/files/game_fid.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/pop_up.h"
#include "game/user_folders.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/menus.h"

using enum EDialogAnswer;

namespace {

// Each test gets a fresh fixture, so no dialog, text or server flag carries over from one test to
// the next.
struct GameDialogs : ControlScene {
    GameDialogs()
    {
        // The tests switch Game.IsDedicatedServer to change how dialogs answer, so this game has
        // to be the current one.
        Game.MakeCurrent();
        Dialogs->MenuContext = &Context;
        // Each line gives a frame and the controls in it. Both are looked up by these names, here
        // and in the dialogs, so renaming one breaks the lookup.
        Dialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameWaitMessage: Quad QuadBg, Label LabelMessage, UiRange Progress, Button ButtonAbort, Grid GridContent
            FrameAskYesNo: Quad QuadBg, Label LabelMessage, Button ButtonYes, Button ButtonNo, Grid GridContent
            FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel
            FrameThrobber: Button ButtonCancel
            FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, Button ButtonCancel, Button ButtonUp, Entry EntryFileName, ListCard ListCardFiles
            FrameDialogPopUp: Label LabelMessage, Button ButtonCancel, Grid GridContainer)");
    }
    // Null stands for "no dialog on screen", which several tests check directly.
    CGameMenuFrame* Shown() const { return Dialogs->IsDialogShown() ? Dialogs->Dialogs->GetCurrentFrame() : nullptr; }
    // Searches the visible frame alone, because names such as LabelMessage and ButtonCancel occur
    // in several frames. Tests that need a control before its dialog opens go through FindFrame
    // instead.
    CControlBase* Find(const char* name) const { return FindControlByName(Shown(), name); }
    void Press(const char* button)
    {
        CControlBase* const found = Find(button);
        // A hidden button fails here, since a player could not press it either. ASSERT_TRUE leaves
        // only this function, so the calling test goes on after the failure.
        ASSERT_TRUE(found && found->GetIsVisible()) << button;
        found->OnAction();
    }

    SCurrentGame Game;
    CTestMenuContext Context;
    // Declared after Context, to which it holds a pointer, so that this reference is released
    // first.
    const CMwNodRef<CGameDialogs> Dialogs = new CGameDialogs;
};

// Writes into `Log` which function a dialog has called, the answer in `Asked` if that is set, and whether any dialog is
// shown.
class COwner : public CMwNod {
public:
    explicit COwner(GameDialogs& test) : Test(test) {}
    void OnYes() { Note("yes"); }
    void OnNo() { Note("no"); }
    // Logs before it opens the next dialog, so that the log shows the state the answered dialog
    // has left behind.
    void OnShowMore()
    {
        Note("more");
        Next = Test.Dialogs->DoMessage(u"More", u"Ok");
    }

    GameDialogs& Test;
    // Asked stays empty unless a test stores an answer in it. The log then holds no number, as in
    // "yes closed ".
    CGameDialogs::CAnswer Asked, Next;
    std::string Log;

private:
    void Note(const char* name)
    {
        Log += name;
        // Yes is logged as 1 and No as 2, so "yes1 closed " means that the answer was already Yes
        // and the dialog already gone when OnYes ran.
        if (Asked) Log += std::to_string(int(*Asked));
        Log += Test.Dialogs->IsDialogShown() ? " open " : " closed ";
    }
};

} // namespace

// The callback must find the answer set and the dialog closed. Otherwise a dialog opened from
// within the callback, as OnShowMore does, could be closed together with the old one.
TEST_F(GameDialogs, SetTheAnswerBeforeTheCallback)
{
    const CMwNodRef<COwner> owner = new COwner(*this);
    const CMwNodCall<> yes(*owner, &COwner::OnYes), no(*owner, &COwner::OnNo), more(*owner, &COwner::OnShowMore);
    const struct {
        const char* Button; // null: the program closes the dialog
        // An empty call is allowed: the answer is still set, but nothing is logged. Closing by the
        // program also gives No, yet calls neither function.
        CMwNodCall<> OnYes, OnNo;
        EDialogAnswer Answer;
        const char* Log;
        // True just for the case whose callback opens another dialog, which must still be there
        // after the first one has closed.
        bool IsNextShown = false;
    } cases[] = {
        { "ButtonYes", yes, no, Yes, "yes1 closed " },
        { "ButtonNo", yes, no, No, "no2 closed " },
        { "ButtonYes", more, {}, Yes, "more1 closed ", true },
        { "ButtonNo", yes, {}, No, "" },
        { nullptr, yes, no, No, "" },
    };
    for (const auto& [button, onYes, onNo, answer, log, isNextShown] : cases) {
        SCOPED_TRACE(log);
        owner->Log.clear();
        // The callback runs later, on the button press, so Asked already holds the answer that
        // Note reads.
        owner->Asked = Dialogs->DoAskYesNo({ .Message = u"Sure?", .OnYes = onYes, .OnNo = onNo });
        EXPECT_EQ(*owner->Asked, None);
        button ? Press(button) : Dialogs->HideDialogs();
        EXPECT_EQ(*owner->Asked, answer);
        EXPECT_EQ(owner->Log, log);
        EXPECT_EQ(Dialogs->IsDialogShown(), isNextShown);
        // Removes the dialog that `more` has opened, so that the next case starts with none.
        Dialogs->HideDialogs();
    }
}

TEST_F(GameDialogs, CallBackOnceIfOkIsPressedTwice)
{
    const CMwNodRef<COwner> owner = new COwner(*this);
    const auto answer = Dialogs->DoMessage(u"Done", u"Ok", { *owner, &COwner::OnYes });
    // Fetched once and kept, because Find searches the visible frame and there is none after the
    // first press.
    CControlBase* const ok = Find("ButtonOk");
    ok->OnAction(), ok->OnAction();
    EXPECT_EQ(*answer, Yes);
    // A second call would have logged "yes closed " twice.
    EXPECT_EQ(owner->Log, "yes closed ");
}

// Each dialog has an answer of its own, even after another one has taken its place.
TEST_F(GameDialogs, KeepTheirAnswerWhenAnotherDialogReplacesThem)
{
    const CMwNodRef<COwner> owner = new COwner(*this);
    const auto message = Dialogs->DoMessage(u"Done", u"Ok", { *owner, &COwner::OnYes });
    const auto wait = Dialogs->DoWaitMessage({ .Message = u"Please wait", .Abort = u"Abort" });
    // A message that is replaced gets No at once, and its callback is not called, as the empty log
    // at the end shows.
    EXPECT_EQ(*message, No);
    const auto secondWait = Dialogs->DoWaitMessage({ .Message = u"Still", .Abort = u"Abort" });
    // Unlike a message or a question, a replaced wait message stays unanswered, because what it
    // waits for is still going on.
    EXPECT_EQ(*wait, None);
    Press("ButtonAbort");
    // The button answers the wait message on screen alone. The first one still has None below.
    EXPECT_EQ(*secondWait, Yes);
    EXPECT_EQ(*message, No);
    EXPECT_EQ(*wait, None);
    EXPECT_EQ(owner->Log, "");
}

TEST_F(GameDialogs, AnswerNoWhenTheirMenuIsHidden)
{
    const auto answer = Dialogs->DoAskYesNo({ .Message = u"Sure?" });
    // Here the context hides the menu, without a call to the dialogs themselves. The question must
    // not stay open for ever.
    Context.HideMenu(*Dialogs->Dialogs, 1);
    EXPECT_EQ(*answer, No);
}

TEST_F(GameDialogs, AnswerAtOnceIfTheyCannotBeShown)
{
    // Keeps the menu alive while the cases put null and another menu in its place, since the last
    // case needs it again.
    const CMwNodRef<CGameMenu> menu = Dialogs->Dialogs;
    const struct {
        const char* Where;
        CMwNodRef<CGameMenu> Menu;
        bool IsServer;
        // The answer to a yes/no question is the only one that differs: No if the menu or its
        // frame is absent, Yes on a dedicated server.
        EDialogAnswer Question;
    } cases[] = {
        { "no menu", nullptr, false, No },
        { "no frames", NewMenu("Other:"), false, No },
        { "server", menu, true, Yes },
    };
    for (const auto& [where, dialogs, isServer, question] : cases) {
        SCOPED_TRACE(where);
        Dialogs->Dialogs = dialogs;
        Game.IsDedicatedServer = isServer;
        // A new owner for each case starts with an empty log.
        const CMwNodRef<COwner> owner = new COwner(*this);
        // The answer is read straight from the returned value, so it has to be set before the
        // function returns.
        EXPECT_EQ(*Dialogs->DoAskYesNo(
                      { .Message = u"Sure?", .OnYes = { *owner, &COwner::OnYes }, .OnNo = { *owner, &COwner::OnNo } }),
                  question);
        // A message can only be acknowledged, so it counts as read and calls OnYes even though
        // nobody has seen it.
        EXPECT_EQ(*Dialogs->DoMessage(u"Done", u"Ok", { *owner, &COwner::OnYes }), Yes);
        // A wait message gets no answer, since None means that the player has not aborted.
        EXPECT_EQ(*Dialogs->DoWaitMessage({ .Message = u"Wait" }), None);
        EXPECT_EQ(*Dialogs->DoAskString({ .Message = u"Name?" }), No);
        // The first entry comes from the question and the second from the message. Both callbacks
        // have run without any button press.
        EXPECT_EQ(owner->Log, question == Yes ? "yes closed yes closed " : "no closed yes closed ");
    }
}

// The question opens with the focus on "No", because the player may just be pressing Return for the chat, and must not
// agree by accident. On a dedicated server nobody can answer, so the answer is "No".
TEST_F(GameDialogs, ConsentQuestionOpensWithTheFocusOnNo)
{
    CMwRoutineOf<bool> asking = AskConsent(Dialogs, { .Message = u"Pay 1 000 Quenzars?" });
    // Resume returns true while the routine still waits, here for the player's answer.
    ASSERT_TRUE(asking.Resume());
    EXPECT_TRUE(Find("ButtonNo")->GetCommandTarget()->HasFocus());
    Press("ButtonYes");
    EXPECT_FALSE(asking.Resume());
    Game.IsDedicatedServer = true;
    // Starts as true, so that the false expected below can only come from the routine.
    bool isPaid = true;
    // The routine uses the captures of this lambda, so the lambda has a name and outlives the
    // routine.
    const auto ask = [&]() -> CMwRoutine { isPaid = co_await AskConsent(Dialogs, { .Message = u"Pay?" }); };
    // The routine ends within its first Resume, as there is no dialog to wait for. A plain yes/no
    // question would have answered Yes on a server, which must not count as consent to pay.
    EXPECT_FALSE(ask().Resume());
    EXPECT_FALSE(isPaid);
}

TEST_F(GameDialogs, AskForATextAndShowProgress)
{
    // The largest u32 as MaxLength does not reach the entry, which gets 40 instead. The cancel
    // button is switched off, so only "Ok" remains.
    Dialogs->DoAskString(
        { .Message = u"Name?", .Text = u"Zoe", .HasCancel = false, .IsAscii = true, .MaxLength = u32(-1) });
    auto* const entry = FindNamed<CControlEntry>(Shown(), "Entry");
    EXPECT_EQ(entry->Type, EEntryType::Ascii7bit);
    EXPECT_EQ(entry->MaxLength, 40u) << "the usual length";
    EXPECT_TRUE(entry->HasFocus());
    EXPECT_FALSE(Find("ButtonCancel")->GetIsVisible());
    entry->SetText(u"Zoey", 4);
    Press("ButtonOk");
    // The text of the entry is handed over in String once "Ok" is pressed.
    EXPECT_EQ(Dialogs->String, u"Zoey");

    const auto loading = Dialogs->DoWaitMessage({ .Message = u"Loading", .HasProgress = true });
    // No text was given for Abort, so the button is hidden and the player cannot end the wait.
    EXPECT_FALSE(Find("ButtonAbort")->GetIsVisible());
    // The detail is put after the message with a space between them, and the original message is
    // kept for the next update.
    Dialogs->SetWaitProgress(loading, 0.5f, u"map 1 of 2");
    EXPECT_EQ(FindNamed<CControlLabel>(Shown(), "LabelMessage")->Label, u"Loading map 1 of 2");
    EXPECT_EQ(Member<float>(*Dialogs, "Progress"), 0.5f);
    Dialogs->KeepsAnsweredWaitMessages = true;
    Dialogs->HideDialogs();
    // HideDialogs leaves a wait message on screen while KeepsAnsweredWaitMessages is set.
    EXPECT_TRUE(Dialogs->IsDialogShown());
}

TEST_F(GameDialogs, AreAsLargeAsWhatTheyHold)
{
    auto* const grid = FindNamed<CControlGrid>(Dialogs->Dialogs->FindFrame(CMwId("FrameAskYesNo")), "GridContent");
    // HalfDiag is half of a size, so a picture 0.8 wide makes the content at least 0.4 in
    // HalfDiag.x, and the background has to follow.
    Add(*grid, "Picture", {}, { 0.8f, 0.4f });
    Dialogs->DoAskYesNo({ .Message = u"Sure?" });
    const GmBoxAligned background = Find("QuadBg")->ComputeBox(), content = grid->ComputeBox();
    EXPECT_GE(content.HalfDiag.x, 0.4f);
    EXPECT_EQ(background.HalfDiag.x, content.HalfDiag.x);
    EXPECT_EQ(background.Center.y, content.Center.y);
    EXPECT_EQ(Find("LabelMessage")->AlignHorizontal, EAlignHorizontal::HCenter);
}

// The background becomes as high as each message, and also as wide, unless the label's ClipLength sets the width.
TEST_F(GameDialogs, FitEachMessage)
{
    const auto ask = [&](const char16_t* message) { Dialogs->DoAskYesNo({ .Message = message }); };
    // Shared by all calls of `wait`: the first call opens the dialog, and later ones change its
    // text through this answer.
    CGameDialogs::CAnswer waiting;
    const auto wait = [&](const char16_t* message) {
        if (!Shown()) waiting = Dialogs->DoWaitMessage({ .Message = u"..." });
        // Two changes follow each other within one frame, and the background must fit the last
        // one, not the "..." before it.
        Dialogs->SetWaitMessage(waiting, u"...");
        Dialogs->SetWaitMessage(waiting, message);
    };
    const std::pair<const char*, std::function<void(const char16_t*)>> cases[] = { { "FrameAskYesNo", ask },
                                                                                   { "FrameWaitMessage", wait } };
    for (const auto& [name, show] : cases) {
        SCOPED_TRACE(name);
        // Closes what the previous case has left, so that `wait` finds nothing shown and opens its
        // own dialog.
        Dialogs->HideDialogs();
        CGameMenuFrame& frame = *Dialogs->Dialogs->FindFrame(CMwId(name));
        auto* const grid = FindNamed<CControlGrid>(&frame, "GridContent");
        // The label from the menu text is replaced by one that has a font and lies in the grid, so
        // that its text has a real size and the grid can grow with it.
        frame.RemoveControl(*FindControlByName(&frame, "LabelMessage"));
        const CMwNodRef<CControlLabel> label = CreateControl<CControlLabel>();
        label->Id = CMwId("LabelMessage");
        label->GetControlStyleForEdit().Font = NewFont();
        label->MaxLine = 0;
        grid->AddControl(*label);
        // A ClipLength of -1 leaves the width to the text, while 1 fixes it. The short message
        // comes again after the long one to check that the background also shrinks.
        for (const float clipLength : { -1.f, 1.f })
            for (const char16_t* message : { u"Short", u"A message of some more words than the first", u"Short" }) {
                label->ClipLength = clipLength;
                show(message);
                // The sizes are read after a frame has passed, which gives the layout its turn.
                Frame();
                const GmBoxAligned text = label->GetTextBox(), background = Find("QuadBg")->ComputeBox();
                // With a ClipLength of 1 the expected half width is 0.5 for each message.
                // Otherwise it is the half width of the text itself.
                EXPECT_NEAR(background.HalfDiag.x, clipLength > 0 ? clipLength / 2 : text.HalfDiag.x, 0.01f);
                EXPECT_NEAR(background.HalfDiag.y, text.HalfDiag.y, 0.01f);
            }
    }
}

// A message that asks the player to wait comes back when the dialog over it has closed, until the wait ends.
TEST_F(GameDialogs, WaitMessagesReturnAfterOtherDialogsClose)
{
    // Gives an empty text if no dialog is shown, so that a failed check reports a difference and
    // does not crash.
    const auto text = [&] {
        return Shown() ? FindNamed<CControlLabel>(Shown(), "LabelMessage")->Label : CFastStringInt();
    };
    auto wait = Dialogs->DoWaitMessage({ .Message = u"Joining", .Abort = u"Cancel" });
    // While shadows are computed, KeepsAnsweredWaitMessages keeps wait messages even after an answer.
    for (const bool keepsAnsweredWaitMessages : { false, true }) {
        Dialogs->KeepsAnsweredWaitMessages = keepsAnsweredWaitMessages;
        const auto question = Dialogs->DoAskYesNo({ u"Pay?" });
        // The wait message is covered by the question at this point. The new text is kept for its
        // return and must not show up in the question.
        Dialogs->SetWaitMessage(wait, u"Still joining");
        EXPECT_EQ(text(), u"Pay?");
        Press("ButtonYes");
        EXPECT_EQ(*question, Yes);
        EXPECT_EQ(text(), u"Still joining");
    }
    // KeepsAnsweredWaitMessages is still true from the last round of the loop, so the abort sets
    // the answer but leaves the message on screen.
    Press("ButtonAbort");
    EXPECT_EQ(*wait, Yes);
    EXPECT_EQ(text(), u"Still joining") << "the computation ends first";
    Dialogs->KeepsAnsweredWaitMessages = false;
    // Once the flag is off, closing the message through its answer removes it.
    Dialogs->CloseDialog(wait);
    EXPECT_FALSE(Shown());

    wait = Dialogs->DoWaitMessage({ .Message = u"Adding buddy", .Abort = u"Cancel" });
    Dialogs->DoThrobber({});
    Press("ButtonCancel");
    // The button belonged to the throbber, so cancelling it must not count as an abort of the wait
    // message below.
    EXPECT_EQ(*wait, None);
    EXPECT_EQ(text(), u"Adding buddy");
    {
        const auto download = Dialogs->DoWaitMessage({ .Message = u"Downloading", .HasProgress = true });
        const auto other = Dialogs->DoWaitMessage({ .Message = u"Adding group" });
        // Updates through an answer reach that wait message only, even while another one covers
        // it.
        Dialogs->SetWaitMessage(download, u"Downloading a.zip");
        Dialogs->SetWaitProgress(download, 0.5f);
        EXPECT_EQ(text(), u"Adding group") << "which is another one's";
        EXPECT_EQ(Member<float>(*Dialogs, "Progress"), 0);
        // Closes just the topmost wait message, and the one below returns with the text and
        // progress it was given meanwhile.
        Dialogs->HideDialogs();
        EXPECT_EQ(text(), u"Downloading a.zip");
        EXPECT_EQ(Member<float>(*Dialogs, "Progress"), 0.5f);
        Dialogs->DoMessage(u"Loaded", u"Ok");
        // Unlike HideDialogs, this also ends the wait messages below, so neither of the two comes
        // back.
        Dialogs->CloseAllDialogs();
        EXPECT_FALSE(Shown());
    }
    wait = Dialogs->DoWaitMessage({ .Message = u"Adding buddy" });
    Dialogs->DoMessage(u"Done", u"Ok");
    // Dropping the answer ends the wait, so the message has no reason to return when the dialog
    // over it closes.
    wait = {};
    Press("ButtonOk");
    EXPECT_FALSE(Shown()) << "nobody waits any more";
}

TEST_F(GameDialogs, SaveDialogMergesUserAndGameFolders)
{
    const CInstallation installation;
    // "Mine" and "mine" differ only in case and count as one folder, so the top level shows a
    // single card for both.
    installation.Disk.Write("user/Scripts/Mine/Old/a.Script.txt");
    installation.Disk.Write("app/GameData/Scripts/mine/b.Script.txt");
    CreateUserFolders();
    auto* const list =
        FindNamed<CControlListCard>(Dialogs->Dialogs->FindFrame(CMwId("FrameDialogSaveAs")), "ListCardFiles");
    // The list makes its cards from this model, and its button is what `pick` presses.
    const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
    Add<CControlButton>(*row, "ButtonSelection");
    list->CardsModels.emplace_back(row.Get());
    const auto pick = [&](u32 index) { FindControlByName(list->GetListCard(index), "ButtonSelection")->OnAction(); };

    const CMwNodRef<COwner> owner = new COwner(*this);
    const auto answer = Dialogs->DoDialogSave({ .Kind = kScriptsFolder },
                                              { .Message = u"Save as", .OnPick = { *owner, &COwner::OnYes } });
    EXPECT_EQ(list->GetListCardCount(), 1u);
    pick(0);
    // The merged folder holds "Old" from the user's files and b.Script.txt from the game's. The
    // folder comes first, so the next pick(0) enters it.
    EXPECT_EQ(list->GetListCardCount(), 2u);
    pick(0);
    EXPECT_EQ(Dialogs->GetChosenFolder(), u"mine\\Old\\");
    pick(0);
    EXPECT_EQ(Dialogs->String, u"a.Script.txt");
    // Picking a file puts its name into String and calls OnPick, but the dialog stays open, as the
    // player still has to press the save button.
    EXPECT_EQ(owner->Log, "yes open ");
    Press("ButtonUp");
    EXPECT_EQ(Dialogs->GetChosenFolder(), u"mine\\");

    Dialogs->String = u"a";
    Press("ButtonSave");
    // A name of one letter is refused and the dialog waits on, while the two letters below are
    // accepted.
    EXPECT_EQ(*answer, None);
    Dialogs->String = u"ab";
    Press("ButtonSave");
    EXPECT_EQ(*answer, Yes);
    EXPECT_EQ(Dialogs->GetChosenName(), u"ab");

    // A kind that does not exist, above or below the valid ones, gives an empty list.
    for (const s32 unknown : { 1000, -3 }) {
        Dialogs->DoDialogSave({ .Kind = unknown }, { .Message = u"Save as" });
        EXPECT_EQ(list->GetListCardCount(), 0u);
    }
    // A single character of this script is accepted as a name, unlike the single "a" above.
    Dialogs->String = u"空";
    Press("ButtonSave");
    EXPECT_EQ(Dialogs->GetChosenName(), u"空");
    Dialogs->DoDialogSave({ .Kind = kScriptsFolder }, { .Message = u"Save as" });
    Press("ButtonCancel");
    // Cancelling clears the chosen name, so the one from the dialog before is not taken for a new
    // choice.
    EXPECT_EQ(Dialogs->GetChosenName(), u"");
}

// The dialog for opening files shows no empty folders. A new file can be saved in any folder.
TEST_F(GameDialogs, OpenDialogHidesEmptyFolders)
{
    const CInstallation installation;
    installation.Disk.Write("user/Scripts/Mine/Old/a.Script.txt");
    // One empty folder lies at the top and one inside "Mine", so that both levels have one folder
    // with files and one without.
    for (const char* empty : { "user/Scripts/Mine/None", "user/Scripts/None" })
        std::filesystem::create_directories(installation.Disk.Host / empty);
    CreateUserFolders();
    const auto* const list =
        FindNamed<CControlListCard>(Dialogs->Dialogs->FindFrame(CMwId("FrameDialogSaveAs")), "ListCardFiles");
    // Takes the dialog as a member function, so that all three kinds run with the same arguments
    // and differ only in what they list.
    const auto count = [&](auto dialog, const char16_t* path) {
        ((*Dialogs).*dialog)({ .Kind = kScriptsFolder }, { .Message = u"Which?", .Path = path });
        return list->GetListCardCount();
    };
    for (const char16_t* path : { u"", u"Mine\\" }) {
        EXPECT_EQ(count(&CGameDialogs::DoDialogOpen, path), 1u);
        EXPECT_EQ(count(&CGameDialogs::DoDialogSave, path), 2u);
        EXPECT_EQ(count(&CGameDialogs::DoDialogChooseFolder, path), 2u);
    }
    installation.Disk.Write("user/Scripts/None/b.Script.txt");
    // The folders are looked at again on each opening, so a file written a moment ago makes its
    // folder appear.
    EXPECT_EQ(count(&CGameDialogs::DoDialogOpen, u""), 2u) << "another program has just saved a file there";
}

TEST_F(GameDialogs, BeginEachFolderWithItsFirstPage)
{
    const CInstallation installation;
    // Counting from 10 gives each name two digits, so the order by name is also the order by
    // number and F49 is the last of 40.
    for (int i = 0; i < 40; ++i)
        installation.Disk.Write("user/Scripts/F" + std::to_string(10 + i) + "/a.Script.txt"),
            installation.Disk.Write("user/Scripts/F49/S" + std::to_string(10 + i) + "/a.Script.txt");
    CreateUserFolders();
    auto* const list =
        FindNamed<CControlListCard>(Dialogs->Dialogs->FindFrame(CMwId("FrameDialogSaveAs")), "ListCardFiles");
    const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
    Add<CControlButton>(*row, "ButtonSelection");
    list->CardsModels.emplace_back(row.Get());
    // A short page spreads the 40 cards over several pages, so there is a last page to be left on.
    list->NbLinesPerPage = 10;
    // The second round opens the dialog while the list still stands on the last page from the
    // first.
    for (int opening = 0; opening < 2; ++opening) {
        Dialogs->DoDialogOpen({ .Kind = kScriptsFolder }, { .Message = u"Open" });
        EXPECT_EQ(list->GetCurrentPage(), 0u);
        list->OnLastPage();
        // The index counts over all pages: 39 is the fortieth card, F49, which holds 40 folders of
        // its own.
        FindControlByName(list->GetListCard(39), "ButtonSelection")->OnAction();
        EXPECT_EQ(Dialogs->GetChosenFolder(), u"F49\\");
        EXPECT_EQ(list->GetCurrentPage(), 0u);
        list->OnLastPage();
    }
}

TEST_F(GameDialogs, OnlyTheSaveDialogLetsUsersTypeAName)
{
    const auto open = &CGameDialogs::DoDialogOpen, choose = &CGameDialogs::DoDialogChooseFolder,
               save = &CGameDialogs::DoDialogSave;
    const struct {
        decltype(open) Dialog;
        const char16_t* Label;
        bool IsNameFixed;
        // An empty name is enough for choosing a folder, because the folder itself is the result.
        // Opening and saving keep waiting for a name.
        EDialogAnswer WithoutName;
    } cases[] = { { open, u"Open", true, None }, { choose, u"Open", true, Yes }, { save, u"Save", false, None } };
    for (const auto& [dialog, label, isNameFixed, withoutName] : cases) {
        const auto answer = ((*Dialogs).*dialog)({ .Kind = SSystemStdFolders::kNone },
                                                 { .Message = u"Which?", .Name = u"", .Path = u"Old\\" });
        EXPECT_EQ(FindNamed<CControlButton>(Shown(), "ButtonSave")->Label, label);
        EXPECT_EQ(Find("EntryFileName")->IsReadOnly, isNameFixed);
        Press("ButtonSave");
        EXPECT_EQ(*answer, withoutName);
        EXPECT_EQ(Dialogs->GetChosenFolder(), u"Old\\");
    }
}

TEST_F(GameDialogs, PopUpReturnsTheChosenItem)
{
    CGameMenuFrame* const frame = Dialogs->Dialogs->FindFrame(CMwId("FrameDialogPopUp"));
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->Id = CMwId("CardButtonSmallWide");
    const CMwNodRef<CMwRefBuffer> styles = new CMwRefBuffer;
    styles->Add(style.Get());
    Dialogs->Dialogs->StyleSheet->SetBuffer(styles.Get());
    auto* const grid = FindNamed<CControlGrid>(frame, "GridContainer");

    std::string answers;
    CMwNodRef<CGamePopUp> popUp;
    const auto show = [&] {
        popUp = new CGamePopUp(*Dialogs, [&](s32 index, u32 id) {
            answers += std::to_string(index) + ':' + std::to_string(id) + ' ';
            // The test gives up its pop-up while the pop-up is still calling this function, as
            // real callers may do.
            popUp = {};
        });
        // Item i gets the id 100 + i, so an answer such as "10:110" shows that index and id belong
        // together. Only item 3 is read-only.
        for (u32 i = 0; i < 11; ++i) popUp->AddItem(u"Item", 100 + i, i == 3);
        EXPECT_TRUE(popUp->Show());
    };
    show();
    // Ten items fill the first row or column of the grid, so item 10 is the first of the next: 1 *
    // 10 + 0.
    EXPECT_EQ(grid->FindChildAt(0, 9), 9u);
    EXPECT_EQ(grid->FindChildAt(1, 0), 10u);
    EXPECT_TRUE(grid->GetChilds()[3]->IsReadOnly);
    grid->GetChilds()[2]->OnAction();
    // Two items are pressed before the next frame. The later one wins, and the answer comes just
    // once, in a frame and not during the press.
    grid->GetChilds()[10]->OnAction();
    EXPECT_EQ(answers, "");
    Frame(), Frame();
    EXPECT_EQ(answers, "10:110 ");
    EXPECT_FALSE(popUp || Dialogs->IsDialogShown());
    const auto wait = Dialogs->DoWaitMessage({ u"Joining" });
    show();
    Press("ButtonCancel");
    Frame();
    // Cancelling is reported as index -1 with id 0.
    EXPECT_EQ(answers, "10:110 -1:0 ");
    EXPECT_EQ(Shown(), Dialogs->Dialogs->FindFrame(CMwId("FrameWaitMessage"))) << "which was below";
    Dialogs->CloseDialog(wait);

    show();
    Dialogs->HideDialogs();
    Frame();
    EXPECT_EQ(answers, "10:110 -1:0 -1:0 ") << "closed by somebody else";
    answers = "10:110 -1:0 ";

    show();
    grid->GetChilds()[0]->OnAction();
    const auto message = Dialogs->DoMessage(u"Meanwhile", u"Ok");
    Frame();
    // The choice was made before the message took the pop-up's place, so it is still delivered,
    // and the message stays open.
    EXPECT_EQ(answers, "10:110 -1:0 0:100 ");
    EXPECT_EQ(*message, None) << "the pop-up closes no dialog of others";
    show();
    popUp = {}; // the code that has asked ends here, which closes the pop-up
    EXPECT_FALSE(Dialogs->IsDialogShown());
    answers = "10:110 -1:0 ";
    Game.IsDedicatedServer = true;
    popUp = new CGamePopUp(*Dialogs, [&](s32 index, u32) { answers += std::to_string(index); });
    EXPECT_FALSE(popUp->Show());
    // On a dedicated server Show fails and reports -1 at once, without waiting for a frame.
    EXPECT_EQ(answers, "10:110 -1:0 -1");
}

TEST_F(GameDialogs, RoutinesGetTheAnswerToTheirOwnQuestion)
{
    CMwRoutineOf<bool> asked[] = { AskYesNo(Dialogs, { u"One" }), AskYesNo(Dialogs, { u"Two" }) };
    std::string log;
    // Everything the routine needs comes in as a parameter and nothing is captured, so it does not
    // depend on the lambda. The question is moved into the routine, which then owns it.
    const auto note = [](CMwRoutineOf<bool> question, char name, std::string& log) -> CMwRoutine {
        log += name + std::string(co_await std::move(question) ? "+" : "-");
    };
    CMwRoutine first = note(std::move(asked[0]), '1', log), second = note(std::move(asked[1]), '2', log);
    EXPECT_TRUE(first.Resume());
    // Opening the second question replaces the first, which thereby gets No.
    EXPECT_TRUE(second.Resume());
    Press("ButtonYes");
    EXPECT_FALSE(first.Resume());
    EXPECT_FALSE(second.Resume());
    // The button answered "Two" alone. Although both routines were waiting at that time, each
    // reads its own answer.
    EXPECT_EQ(log, "1-2+");
}

TEST_F(GameDialogs, RoutineThatEndsClosesItsOwnDialog)
{
    CMwRoutine task = ShowMessage(Dialogs, u"Working");
    task.Resume();
    EXPECT_TRUE(Shown());
    // Destroying a routine that still waits takes its dialog off the screen.
    task = {};
    EXPECT_FALSE(Shown());

    // A message that ends does not close a dialog that has taken its place.
    task = ShowMessage(Dialogs, u"Working");
    task.Resume();
    const auto other = Dialogs->DoAskYesNo({ u"Another?" });
    task = {};
    // Works only if the question is still shown after the routine of the replaced message has been
    // destroyed.
    Press("ButtonYes");
    EXPECT_EQ(*other, Yes);
}
