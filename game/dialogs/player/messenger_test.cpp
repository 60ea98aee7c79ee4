/*
 * Plays the messenger dialog as a player would and checks which letters are shown, removed, sent
 * or kept as a draft. The fixture builds the frames and a card grid, gives ready answers for the
 * server, and lets the tests put letters straight into the account's lists. A test opens the
 * messenger, lets frames pass so that it can react, presses buttons or cards, and then reads the
 * account, the grid, the open dialog or the requests that reached the server. Several tests depend
 * on the draft outliving a closed dialog, so their steps build on each other.
 */
#include "game/cards/kinds/message.h"
#include "game/profile/chunks/account_settings.h"
#include "tests/online_menus.h"

namespace {

struct Messenger : testing::Test, SOnlineMenus {
    Messenger()
    {
        // Each line of the text describes one frame. The messenger frame has to exist before the
        // grid is added, because the grid is put into the frame that is looked up by name.
        Menus->SystemDialogs =
            NewMenu("FrameDialogMessenger: Button ButtonSave, Button ButtonSend, Button ButtonRemove, "
                    "Button ButtonQuit, Button ButtonNew, Button ButtonReply, Button ButtonInbox, Button ButtonOutbox\n"
                    "FrameDialogConfirmRequest: Button ButtonOk, Button ButtonCancel");
        for (const char* type : { "Message_New", "Message_In", "Message_Out" })
            AddCardType(type, ClassIdOf<CGameControlCardMessage>, { "ButtonSelection" });
        Grid = &AddGrid(Menus->FindSystemDialog("FrameDialogMessenger"), "GridCards");
        // With this answer the check of a draft's receiver ends in the message "The login
        // $0f0exists$z", which the tests have to close before the sending goes on.
        Server.Answers["CheckLogin"] = "<c><e>1</e><v>1</v></c>";
        Server.Answers["CheckSendMessagesAllowed"] = "<c><a>1</a></c>";
        Server.Answers["SendMessages"] = "<c/>";
        Offer("<i><n>Messenger</n><v>1</v></i>");
        Account.OnlineLogin = "ann";
    }
    CMwNodRef<CGameNetOnlineMessage> NewMessage(const char16_t* subject)
    {
        const CMwNodRef<CGameNetOnlineMessage> message = new CGameNetOnlineMessage;
        // Sender and receiver are the same, so one helper serves both boxes: a reply to such a
        // letter goes to "bob", and so does the letter itself when it is sent.
        message->SenderLogin = message->ReceiverLogin = "bob";
        message->Subject = subject;
        return message;
    }
    static std::u16string Subjects(const CFastBuffer<CMwNodRef<CGameNetOnlineMessage>>& messages)
    {
        std::u16string subjects;
        for (const auto& message : messages) subjects += message->Subject;
        return subjects;
    }
    void PressHere(const char* button)
    {
        Press(Menus->SystemDialogs, button);
        Frames(3);
    }
    // The draft is read through the first card of the grid, and the cast is not checked. So this
    // gives the draft only while the grid shows it; while the inbox is shown, the first card is a
    // received letter.
    CGameNetOnlineMessage& GetDraft() { return static_cast<CGameNetOnlineMessage&>(*Grid->GetNodToDisplay(0)); }
    void ExpectMessage(const std::string& text)
    {
        // Waits for the text instead of a fixed number of frames, because the message may depend
        // on a server answer that takes several frames.
        FramesUntil([&] { return GetMessage() == text; });
        Reply("ButtonOk");
        Frames(3);
    }

    CGameControlGridCard* Grid;
    CGamePlayerProfileChunk_AccountSettings& Account = Profile->EnsureAccountSettings();
};

} // namespace

TEST_F(Messenger, RemovesTheSelectedMessageEvenIfANewOneArrives)
{
    for (const char16_t* subject : { u"a", u"b", u"c" }) Account.InboxMessages.push_back(NewMessage(subject));
    Game->OpenMessenger("");
    Frames(3);
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "FrameDialogMessenger");
    // The letters have moved from the inbox list to the read ones with the newest first, so a, b,
    // c became c, b, a.
    EXPECT_EQ(Subjects(Account.ReadMessages), u"cba");
    EXPECT_TRUE(Account.ReadMessages[0]->UnusedFlag) << "the player has seen it";
    PressHere("ButtonRemove");
    EXPECT_EQ(GetMessage(), "") << "none is chosen";
    // Place 1 in "cba" is b.
    PressOnCard(*Grid, 1);
    PressHere("ButtonRemove");
    EXPECT_EQ(GetMessage(), "Are you sure you want to remove this message?");
    // The new letter arrives while the question is open and takes place 0, which moves b from
    // place 1 to place 2. Removing by the remembered place would delete c and leave "dba" instead
    // of "dca".
    Account.InboxMessages.push_back(NewMessage(u"d"));
    Frames(3);
    Reply("ButtonYes");
    Frames(3);
    EXPECT_EQ(Subjects(Account.ReadMessages), u"dca");
    // Selects c and quits. The selection must end with the dialog, or the next "ButtonRemove"
    // would ask about a letter that the player has not chosen this time.
    PressOnCard(*Grid, 1);
    PressHere("ButtonQuit");
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "");
    Account.InboxMessages.push_back(NewMessage(u"e"));
    Game->OpenMessenger("");
    Frames(3);
    PressHere("ButtonRemove");
    EXPECT_EQ(GetMessage(), "") << "the player has selected no letter since the messenger was opened";
}

TEST_F(Messenger, SelectedMessageStaysSelectedWhenANewOneArrives)
{
    for (const char16_t* subject : { u"a", u"b" }) Account.InboxMessages.push_back(NewMessage(subject));
    Account.OutboxMessages = { NewMessage(u"x"), NewMessage(u"y") };
    Game->OpenMessenger("");
    Frames(3);
    // The list reads "ba", so place 1 is a. The outbox has a place 1 too, which must not become
    // selected when the lists are switched.
    PressOnCard(*Grid, 1);
    PressHere("ButtonOutbox");
    EXPECT_EQ(Grid->GetSelectedIndex(), kNoPlace) << "it is another list";
    PressHere("ButtonInbox");
    PressOnCard(*Grid, 1);
    // Puts "new" before b and a. The reply must still answer a, now at place 2; a selection kept
    // as a number would give "[Re]b".
    Account.InboxMessages.push_back(NewMessage(u"new"));
    Frames(3);
    PressHere("ButtonReply");
    EXPECT_EQ(GetDraft().Subject, u"[Re]a");
}

TEST_F(Messenger, SendsOnlyTheSelectedOutboxMessage)
{
    Account.OutboxMessages = { NewMessage(u"a"), NewMessage(u"b") };
    Game->OpenMessenger("eve");
    Frames(3);
    EXPECT_EQ(GetDraft().ReceiverLogin, "eve");
    GetDraft().Subject = u"draft";
    PressHere("ButtonOutbox");
    // No outbox letter is selected, so nothing may be sent, neither the first letter nor the draft
    // that was shown before.
    PressHere("ButtonSend");
    Frames(5);
    EXPECT_EQ(Server.TakeRequestNames(), std::vector<std::string>());
    PressOnCard(*Grid, 0);
    PressHere("ButtonSend");
    ExpectMessage("Your message has been successfully sent.");
    EXPECT_EQ(Subjects(Account.OutboxMessages), u"b");
    EXPECT_EQ(Server.TakeRequestNames(), (std::vector<std::string>{ "CheckSendMessagesAllowed", "SendMessages" }));
    PressHere("ButtonNew");
    EXPECT_EQ(GetDraft().Subject, u"draft");

    // The session ends before the player has closed the message.
    PressHere("ButtonSend");
    ExpectMessage("The login $0f0exists$z");
    FramesUntil([&] { return GetMessage() == "Your message has been successfully sent."; });
    // Runs the routine to its end, with one frame after each step that leaves it unfinished.
    for (auto leaving = Client.Disconnect(); leaving.Resume();) Frame();
    Client.IsEnabled = true;
    Offer("<i><n>Messenger</n><v>1</v></i>");
    Game->OpenMessenger("");
    Frames(3);
    EXPECT_EQ(GetDraft().Subject, u"") << "it would be sent again";
}

TEST_F(Messenger, ReplyAsksBeforeReplacingTheDraft)
{
    Account.ReadMessages = { NewMessage(u"a") };
    Game->OpenMessenger("eve");
    Frames(3);
    GetDraft().Subject = u"about bob";
    const struct {
        const char *Answer, *Receiver;
        const char16_t* Subject;
    } cases[] = { { "ButtonNo", "eve", u"about bob" }, { "ButtonYes", "bob", u"[Re]a" } };
    // The order matters: "No" keeps the draft for eve, so the second round still has something to
    // ask about, and "Yes" then replaces it.
    for (const auto& [answer, receiver, subject] : cases) {
        PressHere("ButtonInbox");
        PressOnCard(*Grid, 0);
        PressHere("ButtonReply");
        EXPECT_EQ(GetMessage(), "Are you sure you want to clear your current message?");
        Reply(answer);
        Frames(3);
        // Character 6 is the first one after "Button": 'N' in "ButtonNo", 'Y' in "ButtonYes".
        // After "No" the inbox is still shown, and GetDraft would read the received letter.
        if (answer[6] == 'N') PressHere("ButtonNew"); // after "No", the draft is kept, and "ButtonNew" shows it
        EXPECT_EQ(GetDraft().ReceiverLogin, receiver);
        EXPECT_EQ(GetDraft().Subject, subject);
    }
}

TEST_F(Messenger, DraftIsNotPassedToAnotherReceiverOrAccount)
{
    Game->OpenMessenger("eve");
    Frames(3);
    // A donation alone, without subject, is enough for the draft to count as begun and for the
    // question to be asked.
    GetDraft().Donation = 50;
    for (const auto& [answer, receiver] : { std::pair("ButtonNo", "eve"), { "ButtonYes", "bob" } }) {
        PressHere("ButtonQuit");
        Game->OpenMessenger("bob"); // "ButtonSendMessage" on Bob's card does the same
        Frames(3);
        EXPECT_EQ(GetMessage(), "Are you sure you want to clear your current message?");
        Reply(answer);
        Frames(3);
        EXPECT_EQ(GetDraft().ReceiverLogin, receiver);
        EXPECT_EQ(GetDraft().Donation, receiver[0] == 'e' ? 50u : 0u);
    }
    GetDraft().Subject = u"of ann";
    auto leaving = Client.Disconnect();
    EXPECT_EQ(RunUntilDialog(leaving), "");
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "");
    Client.IsEnabled = true;
    Offer("<i><n>Messenger</n><v>1</v></i>");
    // Ann comes first and finds her draft again after the new session. Eve then opens the
    // messenger on the same profile and must get an empty one.
    for (const auto& [login, subject] : { std::pair("ann", u"of ann"), { "eve", u"" } }) {
        Account.OnlineLogin = login;
        Game->OpenMessenger("");
        Frames(3);
        EXPECT_EQ(GetDraft().Subject, subject) << login;
        PressHere("ButtonQuit");
    }
}

TEST_F(Messenger, QuittingLeavesOtherDialogsOpen)
{
    Menus->Dialogs = NewMenu("FrameDialogCredits: Button ButtonCancel\n"
                             "FrameDialogRegisterAccountChoice: Button ButtonCreateNewAccount");
    Menus->RunAction("DialogCredits_NonBlocking");
    Frames(2);
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogCredits");
    // The choice opens over the credits in `Dialogs`, while the messenger uses `SystemDialogs`.
    // Quitting the messenger may close only its own layer, and the waiting routine must still get
    // its answer.
    auto choice = Game->DialogRegisterAccountChoice(true);
    EXPECT_TRUE(choice.Resume());
    Game->OpenMessenger("eve");
    Frames(3);
    PressHere("ButtonQuit");
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "");
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogRegisterAccountChoice");
    EXPECT_TRUE(choice.Resume());
    Press(Menus->Dialogs, "ButtonCreateNewAccount");
    EXPECT_TRUE(ResultOf(std::move(choice)).CreatesNew);
}

TEST_F(Messenger, KeepsTheDraftWhenThePlayerRefusesTheCost)
{
    Game->OpenMessenger("eve");
    Frames(3);
    GetDraft().Subject = u"draft";
    // This answer makes the messenger ask for a confirmation before it sends. After the refusal
    // the requests must end with the check, without "SendMessages".
    Server.Answers["CheckSendMessagesAllowed"] = "<c><a>1</a><c>5</c><b>9</b></c>";
    PressHere("ButtonSend");
    ExpectMessage("The login $0f0exists$z");
    FramesUntil([&] { return GetShown(Menus->SystemDialogs) == "FrameDialogConfirmRequest"; });
    PressHere("ButtonCancel");
    FramesUntil([&] { return GetShown(Menus->SystemDialogs) == "FrameDialogMessenger"; });
    EXPECT_EQ(GetDraft().Subject, u"draft");
    EXPECT_EQ(Server.TakeRequestNames(), (std::vector<std::string>{ "CheckLogin", "CheckSendMessagesAllowed" }));
    PressHere("ButtonNew");
    EXPECT_EQ(GetMessage(), "Are you sure you want to clear your current message?");
    Reply("ButtonNo");
    Frames(3);
    EXPECT_EQ(GetDraft().Subject, u"draft");
    // Without a receiver the draft cannot be saved either; the player gets a message instead.
    GetDraft().ReceiverLogin.clear();
    PressHere("ButtonSave");
    ExpectMessage("You forgot to give the receiver login.");
}
