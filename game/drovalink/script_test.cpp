/*
 * Runs page scripts in a test scene and checks what they see, what they may do, and how the
 * player's input limits them. Most tests use the PageScripts fixture: Run or Show puts a script on
 * a page beside the label "out", each Update lets the script go on to its next `yield`, and Out
 * gives the text that Say has gathered. Input comes from Click, from OnInputEvent, or from a
 * picker result that SeeBelow fills in by hand. Later tests add a local web server or user folders
 * to check web requests, included libraries and private hosts.
 */
#include "control/editors/script_editor.h"
#include "control/entry.h"
#include "control/frame_styled.h"
#include "control/text.h"
#include "core/log.h"
#include "core/members/member_kind.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "game/current_game.h"
#include "game/drovalink/elements/entry.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu_input.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/scores/league.h"
#include "game/titles/title.h"
#include "game/user_folders.h"
#include "input/desc.h"
#include "input/keys.h"
#include "input/port.h"
#include "net/http/script.h"
#include "net/socket/address.h"
#include "plug/geometry/tree.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/pages.h"
#include "tests/scenes.h"
#include "tests/web_server.h"

namespace {

// Runs a script in each frame. The element "out" shows what the script says.
struct PageScripts : PageScene {
    // `eachFrame` stands in an endless loop, and the `yield` gives control back to the page after
    // each round. `body` holds the elements that the script needs; they follow the script on the
    // page.
    void Run(const std::string& eachFrame, const std::string& body = "", SGameDrovalinkPageParams params = {})
    {
        Show(Script("while (True) { " + eachFrame + " yield; }") + body, std::move(params));
    }
    static std::string Script(const std::string& text)
    {
        return "<label id='out'/><script><![CDATA[ Void Say(Text T) { declare CYvLabel Out <=> "
               "(Page.GetFirstChild(\"out\") "
               "as CYvLabel); Out.Value = Out.Value ^ T; } main() { " +
               text + " } ]]></script>";
    }
    // Lets the pointer be over `control`, or over nothing. `hasMoved` is false if the pointer stood still and the
    // control has moved.
    void SeeBelow(CControlBase* control, bool hasMoved)
    {
        // Fills in the result of picking directly, so no real pointer position is needed. The
        // control must already have an item with at least one corpus, because the first one is
        // taken.
        CScenePickerManager& picker = *CSceneEngine::FindPickerManager();
        picker.Picker->Result.Corpus = control ? control->Item->GetCorpora()[0] : nullptr;
        picker.Picker->Result.Tree = control ? control->GetDisplayTree() : nullptr;
        picker.SetInput({ .HasPointerMoved = hasMoved });
        picker.ProcessHover();
        // Lets the script run at once, so a test can look at Out right after each call.
        Update();
    }
    // Returns the text of the first error, or an empty text if the script compiles. It uses the
    // settings of the handler, so the same members are open or closed as for the script of a page.
    // Nothing is run.
    std::string Problems(const std::string& text)
    {
        SScriptCompilationLog log;
        CScriptEngine engine;
        engine.CompileScript(text, Handler->GetCompileSettings(), &log);
        return log.FirstError() ? log.FirstError()->Text : "";
    }
};

} // namespace

TEST_F(PageScripts, ReceiveEventsInOrder)
{
    // The label has scriptevents='0' and still sends its click: the attribute counts by being
    // there, not by its value. The quad spells the name with capitals, which makes no difference.
    // A click on the entry arrives as EntrySubmit.
    Run("foreach (Event, PendingEvents) Say(\"\" ^ Event.Type ^ \":\" ^ Event.ControlId ^ Event.CharPressed ^ \" \");",
        "<label id='a' scriptevents='0'/><quad id='b' ScriptEvents='1'/><entry id='c' scriptevents='1'/>");
    for (const char* id : { "a", "b", "c" }) Click(id);
    // A plain character gives no event. The next line puts a key code into the upper 16 bits, and
    // that gives a KeyPress.
    Page->OnInputEvent({ Input("_TextChar"), 'a' });
    Page->OnInputEvent({ Input("_TextChar"), SInputKey("ESCAPE") << 16 });
    Update();
    // CharPressed holds the whole input value as a decimal number, so the shift belongs to the
    // expected text too.
    const std::string escape = std::to_string(SInputKey("ESCAPE") << 16);
    EXPECT_EQ(Out(), "Type::MouseClick:a Type::MouseClick:b Type::EntrySubmit:c Type::KeyPress:" + escape + " ");
}

// The script hears which element the pointer reaches, also when an element moves below the still pointer.
TEST_F(PageScripts, ReceiveMouseOverAndMouseOutEvents)
{
    Run("foreach (Event, PendingEvents) Say(\"\" ^ Event.Type ^ \":\" ^ Event.ControlId ^ \" \");",
        "<quad id='a' scriptevents='1' sizen='9 9'/><quad id='b' scriptevents='1' sizen='9 9' posn='20 0'/>");
    // Elements must have been shown before they can get the focus, so a few frames pass first.
    for (int i = 0; i < 3; ++i) Update();
    CControlBase &a = *Find("a").Control, &b = *Find("b").Control;
    SeeBelow(&a, true);
    // The focus goes to `b` and back to `a` before the script runs again, so the script hears
    // nothing about `b`.
    FocusControl(b);
    SeeBelow(&a, true);
    Click("a");
    // The pointer stands still in these two calls. The script still hears that `a` has left it and
    // that `b` has arrived, because the pointer was used last and not the keys.
    SeeBelow(nullptr, false);
    SeeBelow(&b, false);
    EXPECT_EQ(Out(), "Type::MouseOver:a Type::MouseClick:a Type::MouseOut:a Type::MouseOver:b ");
}

// While the player uses the keys, the script hears which element has the focus, and not what moves below the still
// pointer.
TEST_F(PageScripts, MouseEventsFollowTheFocusWhileThePointerIsStill)
{
    Run("foreach (Event, PendingEvents) Say(\"\" ^ Event.Type ^ \":\" ^ Event.ControlId ^ \" \");",
        "<quad id='a' scriptevents='1' sizen='9 9'/><quad id='b' scriptevents='1' sizen='9 9' posn='20 0'/>"
        "<quad id='c' scriptevents='1' sizen='9 9' posn='-20 0'/>");
    for (int i = 0; i < 3; ++i) Update();
    CControlBase &a = *Find("a").Control, &b = *Find("b").Control, &c = *Find("c").Control;
    SeeBelow(&a, true);
    // Moving the focus stands for the use of the keys. From here on, the focus decides which
    // element counts as reached, until the pointer moves.
    FocusControl(b);
    SeeBelow(&a, false);
    const std::string reached = "Type::MouseOver:a Type::MouseOut:a Type::MouseOver:b ";
    EXPECT_EQ(Out(), reached);
    // Neither `c` nor the empty place below the still pointer may add to the text, since `b` has
    // the focus.
    SeeBelow(&c, false); // the element moves below the pointer
    SeeBelow(nullptr, false);
    EXPECT_EQ(Out(), reached);
    // The first real movement gives the lead back to the pointer, so `b` is left and `c` is
    // reached in the same step.
    SeeBelow(&c, true);
    EXPECT_EQ(Out(), reached + "Type::MouseOut:b Type::MouseOver:c ");
}

// An element that gets the focus by the keys counts as reached by the pointer. A quad that was moved off the screen
// loses the focus.
TEST_F(PageScripts, MovingTheFocusSendsMouseOverAndMouseOut)
{
    // The click handler moves the frame to 500, far outside the screen, and takes `b` along with
    // it.
    Run("foreach (Event, PendingEvents) { Say(\"\" ^ Event.Type ^ \":\" ^ Event.ControlId ^ \" \");"
        "if (Event.Type == CYvEvent::Type::MouseClick) Page.GetFirstChild(\"f\").PosnX = 500.; }",
        "<quad id='a' scriptevents='1' sizen='9 9'/>"
        "<frame id='f'><quad id='b' scriptevents='1' sizen='9 9' posn='20 0'/></frame>");
    for (int i = 0; i < 3; ++i) Update();
    for (const char* const id : { "a", "b" }) {
        FocusControl(*Find(id).Control);
        Update();
    }
    EXPECT_EQ(Out(), "Type::MouseOver:a Type::MouseOut:a Type::MouseOver:b ");
    // "_Return" clicks the element that has the focus, here `b`.
    Root->OnInputEvent({ Input("_Return"), 1 });
    for (int i = 0; i < 3; ++i) Update();
    EXPECT_FALSE(Find("b").Control->HasFocus());
    // `b` has lost the focus, so this second press must not add another MouseClick. The MouseOut
    // of `b` comes after the click that moved it away.
    Root->OnInputEvent({ Input("_Return"), 1 });
    Update();
    EXPECT_EQ(Out(), "Type::MouseOver:a Type::MouseOut:a Type::MouseOver:b Type::MouseClick:b Type::MouseOut:b ");
}

TEST_F(PageScripts, CanUnloadTheClickedElement)
{
    // The script unloads the frame that holds the clicked label, and then still reads the id from
    // the event and counts the result of its earlier search. "a2" is the id `a` followed by the
    // two elements of class x.
    Run("foreach (Event, PendingEvents) { if (Event.Type == CYvEvent::Type::MouseClick) {"
        "Page.GetClassChildren(\"x\", Page.MainFrame, True);"
        "Page.GetFirstChild(\"f\").Unload(); Page.MainFrame.Controls[0].Visible = True;"
        "Say(Event.ControlId ^ Page.GetClassChildren_Result.count); } }",
        "<frame id='f'><label id='a' class='x' scriptevents='1'/><entry id='e' class='x' name='n'/></frame>");
    // These references keep the two controls alive after their elements are unloaded, so that
    // OnAction can be called on them below.
    const CMwNodRef<CControlBase> label = Find("a").Control, entry = Find("e").Control;
    label->OnAction();
    Update();
    EXPECT_EQ(Out(), "a2");
    EXPECT_TRUE(Page->GetEntries().empty());
    // A click on the control of an unloaded element does nothing.
    for (CControlBase* control : { label.Get(), entry.Get() }) control->OnAction();
    Update();
    EXPECT_EQ(Out(), "a2");
}

TEST_F(PageScripts, CanFindMoveHideAndUnloadElements)
{
    // `declare ... for A` keeps a variable with the element, so the three rounds give 1, 1 + 2 = 3
    // and 3 + 3 = 6; a variable made anew each time would give 1 2 3. A search lists the outer
    // elements before the inner ones: `f` and `b`, then `a`. After the three elements of class x
    // are unloaded, their places in the result read as Null, and two controls are left, "out" and
    // `c`. Unloading twice is allowed, but hiding an unloaded element ends the script, so "!" is
    // not said.
    const struct {
        const char *Text, *Says;
    } cases[] = {
        { "for (I, 1, 3) { declare Integer Index for A; Index += I; Say(\"\" ^ Index ^ \" \"); }", "1 3 6 " },
        // The controls that a search has found stay usable after the next search.
        { "declare CYvControl[] All; Page.GetClassChildren(\"x\", Page.MainFrame, True);"
          "foreach (X, Page.GetClassChildren_Result) All.add(X); Page.GetClassChildren(\"y\", Page.MainFrame, True);"
          "foreach (X, Page.GetClassChildren_Result) All.add(X); foreach (X, All) { X.Hide(); Say(X.ControlId); }",
          "fbac" },
        { "Page.GetClassChildren(\"x\", Page.MainFrame, True); foreach (X, Page.GetClassChildren_Result) X.Unload();"
          "foreach (X, Page.GetClassChildren_Result) if (X == Null) Say(\"-\"); Say(\"\" ^ "
          "Page.MainFrame.Controls.count);",
          "---2" },
        { "A.Unload(); A.Unload(); Say(\"on\");", "on" },
        { "A.Unload(); Say(\"on\"); A.Hide(); Say(\"!\");", "on" },
        // Scripts move an element in steps until its position is an exact number, so positions must have no rounding
        // errors.
        { "A.PosnX = 0.; Say(\"\" ^ A.PosnX); while (A.PosnX != 60.) A.PosnX += 5.; Say(\" \" ^ A.PosnX);",
          "0.0 60.0" },
        { "A.PosnY = -6.; while (A.PosnY < 0.) A.PosnY += 0.1; Say(\"\" ^ A.RelativePosition);", "<0.0, 0.0, 0.0>" },
    };
    for (const auto& [text, says] : cases) {
        SCOPED_TRACE(text);
        // Uses Show and not Run, because each script is meant to go through once. Each case gets a
        // fresh page, so no unloaded or moved element carries over to the next one.
        Show(Script(std::string("declare A <=> Page.GetFirstChild(\"a\"); ") + text) +
             "<frame id='f' class='x'><label id='a' class='x'/></frame><label id='b' class='x'/><quad id='c' "
             "class='y'/>");
        Update();
        EXPECT_EQ(Out(), says);
    }
}

// The script hears no keys while the player types outside the page, such as in the chat or in the editor of scripts.
TEST_F(PageScripts, ReceiveNoKeysTypedOutsideThePage)
{
    const auto press = [&] {
        // F9 is a key that types no text, so whatever the script hears comes from the key event
        // itself.
        Page->OnInputEvent({ Input("_TextChar"), SInputKey("F9") << 16 });
        Update();
    };
    // The frame is added to the scene directly and not through the page, so its two fields lie
    // outside the page.
    const auto layer = CreateControl<CControlFrame>();
    Scene->AddObject(*layer);
    CControlBase* const fields[] = { Add<CControlEntry>(*layer, "Chat").Get(),
                                     Add<CControlScriptEditor>(*layer, "Script").Get() };
    for (CControlBase* const field : fields) {
        SCOPED_TRACE(field->GetIdName());
        Run("foreach (Event, PendingEvents) Say(Event.CharPressed);");
        Update();
        ASSERT_TRUE(FocusControl(*field));
        press();
        EXPECT_EQ(Out(), "");
        // The same key press must arrive once the field has lost the focus. This shows that the
        // silence before came from the focus and not from a script that does not run.
        Unfocus(field);
        press();
        EXPECT_NE(Out(), "");
    }
    layer->RemoveFromScene();
}

// A page beside the menus may take the keys after a click, but not while the player types into a dialog, and it cannot
// keep a click until a dialog comes up. A page in the browser may always take the keys from what it covers.
TEST_F(PageScripts, TakeKeysFromOthersOnlyAfterAClick)
{
    // The field below lies in a scene of its own. It stands for what a page covers, while `field`
    // stands for a dialog.
    const auto layerBelow = NewScene<CScene2d>();
    const auto below = CreateControl<CControlEntry>();
    layerBelow->AddObject(*below);
    const auto field = Add<CControlEntry>("Field");
    for (const u32 context : { kPageInBrowser, kPageOfNews }) {
        SCOPED_TRACE(context);
        ASSERT_TRUE(FocusControl(*below));
        Run("(Page.GetFirstChild(\"e\") as CYvEntry).StartEdition();",
            "<label id='a' scriptevents='1'/><entry id='e'/>", { .HttpContext = context });
        for (int i = 0; i < 2; ++i) Update(); // no control has the focus before it is shown
        // The script calls StartEdition in each frame. In the browser that takes the focus from
        // the field below without a click; beside the menus the field keeps it.
        EXPECT_EQ(Find("e").Control->HasFocus(), context == kPageInBrowser);
        Click("a");
        // Brings up something new after the click and before the next run. Beside the menus, the
        // raised count of shown screens stands for a dialog; in the browser, another field gets
        // the focus. The casts to void give both branches the same type.
        context == kPageOfNews ? void(++SGameMenuInputWatcher::s_ScreensShownSoFar) : void(FocusControl(*field));
        Update();
        EXPECT_FALSE(Find("e").Control->HasFocus());
        Click("a");
        Update();
        // A new click is enough in the browser. Beside the menus, the field below still has the
        // focus, so the page does not get the keys.
        EXPECT_EQ(Find("e").Control->HasFocus(), context == kPageInBrowser);
        // Now no field holds the keys, but the last click has already been dealt with, so the news
        // page still has to wait for another one.
        Unfocus(below.Get());
        Update();
        EXPECT_EQ(Find("e").Control->HasFocus(), context == kPageInBrowser) << "the click does not count any more";
        Click("a");
        Update();
        EXPECT_TRUE(Find("e").Control->HasFocus());
    }
}

TEST_F(PageScripts, KeepRunningWhenAppendedTextHasErrors)
{
    // N counts the rounds of the loop. "12" shows that the same run went on after the faulty text
    // was added; a script that had started again would have said "11".
    Show(Script("declare N = 0; while (True) { N += 1; Say(\"\" ^ N); yield; }"));
    Update();
    Page->AppendScriptText("main(");
    Update();
    EXPECT_EQ(Out(), "12");
}

TEST_F(PageScripts, TellWhatTheyLogAndWhyTheyStop)
{
    Show(Script("log(\"Hello\");\nlog(1 / 0);"));
    Update();
    const auto scripts = CScriptEngine::Get()->ListDebuggableContexts(0xFFFFFFFF);
    ASSERT_EQ(scripts.size(), 1u);
    EXPECT_EQ(scripts[0]->TakeLog(), u"Hello\n");
    EXPECT_EQ(scripts[0]->GetErrorText(), u"[2, 10] Division by zero");
}

TEST_F(PageScripts, AccessOnlyMembersThatAreListedForScripts)
{
    // An empty Problem means that the script must compile. Otherwise it is a part of the expected
    // error text, such as "read-only" or the name of a member that scripts cannot see.
    const struct {
        const char *Text, *Problem;
    } cases[] = {
        { "log(CurMap);", "" },
        { "CurMap = CurMap;", "read-only" },
        { "log(CurMap.MapName ^ CurMap.Size.X ^ LoadedTitle.Name ^ LocalUser.ZoneLeague.Name);", "" },
        { "CurMap.MapName = \"a\";", "read-only" },
        { "CurMap.Size.X = 1;", "read-only" },
        { "log(CurMap.HashedPassword);", "HashedPassword" },
        { "declare CYvControl C; C.HorizontalAlign = CYvControl::AlignHorizontal::HCenter;", "" },
        { "declare CYvControl C; C.VerticalAlign = CYvControl::AlignVertical::VCenter2;", "" },
        { "log(CYvFrame::EControlType::Quad);", "" },
        { "log(Page.MainFrame.Control);", "Control" },
        { "log(Page.ScriptHandler);", "ScriptHandler" },
        { "log(Page.Elements);", "Elements" },
        { "Page.Url = \"a\";", "read-only" },
        { "Page.ScriptText = \"a\";", "read-only" },
        { "declare CYvFileEntry F; F.OnFileChoosen();", "OnFileChoosen" },
        { "declare CYvFileEntry F; F.FullFileName = \"a\";", "read-only" },
    };
    for (const auto& [text, problem] : cases) {
        const std::string found = Problems(std::string("main() { ") + text + " }");
        EXPECT_EQ(found.empty(), std::string_view(problem).empty()) << text << '\n' << found;
        // The search for an empty text succeeds at once, so this line adds a check only for the
        // cases that expect an error.
        EXPECT_NE(found.find(problem), found.npos) << text << '\n' << found;
    }

    // Any page in the in-game browser can have a script.
    std::string changeable, textsWithoutTag;
    for (const CMwClassInfo* info :
         { &CGamePlayerInfo::ClassInfo, &CGameNetPlayerInfo::ClassInfo, &CGameCtnChallenge::ClassInfo,
           &CGameDrovaTitle::ClassInfo, &CGameLeague::ClassInfo })
        info->FindOwnMember([&](const SMwMemberInfo& member) {
            const EMwParam kind = ElementKind(member.Type);
            const bool isText = kind == EMwParam::String || kind == EMwParam::StringInt;
            // Returning false makes FindOwnMember go on to the next member, so the lambda sees the
            // whole table of each class. Members that scripts cannot see are passed over.
            if (!(member.GetTags() & kSeenByScripts) || member.Access == kHidden) return false;
            if (GetScriptAccess(member) & kWrite) changeable.append(member.Name).append(" ");
            if (isText && !(member.GetTags() & kUserText)) textsWithoutTag.append(member.Name).append(" ");
            return false;
        });
    // The names are compared as one text, in the order of the classes above and of their tables. A
    // new, removed or moved member in such a table can therefore change the expected text.
    EXPECT_EQ(changeable, "PlaygroundTeamRequested ") << "Pages of strangers can change these. Add .Access = kRead.";
    EXPECT_EQ(textsWithoutTag, "ClubLink AuthorZoneIconUrl MapType MapStyle TitleId BaseTitleId Url CollectionGroup ")
        << "If other people can type a text, its row needs the tag kUserText. Other texts belong into this list.";
}

TEST_F(PageScripts, OpenExternalAndJoinLinksOncePerClick)
{
    // The script asks for its link in each frame. Nothing opens before the click, and the click is
    // good for one link even though three frames follow. The second link is an ordinary address in
    // form, but it joins a game.
    for (const char* link : { "OpenLink(\"http://x/\", CYvScript::LinkType::ExternalBrowser);",
                              "OpenLink(\"Post(  #join=x\", CYvScript::LinkType::DrovalinkBrowser);" }) {
        Run(link, "<label id='a' scriptevents='1'/>");
        Opened.clear();
        for (int i = 0; i < 3; ++i) Update();
        EXPECT_TRUE(Opened.empty()) << link;
        Click("a");
        for (int i = 0; i < 3; ++i) Update();
        EXPECT_EQ(Opened.size(), 1u) << link;
    }
    // On a page with the default settings of the fixture, an ordinary link to another page needs
    // no click, so three frames open it three times.
    Run("OpenLink(\"http://x/\", CYvScript::LinkType::DrovalinkBrowser);");
    Opened.clear();
    for (int i = 0; i < 3; ++i) Update();
    EXPECT_EQ(Opened.size(), 3u);
}

// A page over a race, of a title, or beside the menus can open the in-game browser, or take the keys, only after the
// player has clicked or pressed a key in the page. "Escape" does not count. Beside the menus, no key does.
TEST_F(PageScripts, PagesThatStayOpenLinksOnlyAfterPlayerInput)
{
    const CMwNodRef<CInputPort> port = new CInputPort;
    for (const u32 context : { kPageInGame, kPageOfTitle, kPageOfNews }) {
        SCOPED_TRACE(context);
        Run("OpenLink(\"http://x/\", CYvScript::LinkType::DrovalinkBrowser);"
            "(Page.GetFirstChild(\"e\") as CYvEntry).StartEdition();",
            "<label id='a' scriptevents='1'/><entry id='e'/>", { .InputPort = port.Get(), .HttpContext = context });
        // Counts what opens in three frames. The list is emptied first, so each check below stands
        // for itself.
        const auto countOpened = [&] {
            Opened.clear();
            for (int i = 0; i < 3; ++i) Update();
            return Opened.size();
        };
        EXPECT_EQ(countOpened(), 0u);
        Page->OnInputEvent({ Input("_TextChar"), SInputKey("ESCAPE") << 16 });
        EXPECT_EQ(countOpened(), 0u);
        // Clicks do not add up: three of them before the next run still open one link.
        for (int i = 0; i < 3; ++i) Click("a");
        EXPECT_EQ(countOpened(), 1u);
        Page->OnInputEvent({ Input("_TextChar"), SInputKey("F9") << 16 });
        // The comparison gives 1 or 0: a key counts as the player's wish over a game and on a
        // title page, but not beside the menus.
        EXPECT_EQ(countOpened(), context != kPageOfNews);
        // The script asks for the link before it asks for the keys. One input pays for one
        // request, so the entry gets nothing.
        EXPECT_FALSE(Find("e").Control->HasFocus());
        Click("a");
        // "Escape" does more than not count: it also takes back the click that came before it.
        Page->OnInputEvent({ Input("_TextChar"), SInputKey("ESCAPE") << 16 });
        EXPECT_EQ(countOpened(), 0u) << "the player wants the menu";
        Click("a");
        // A run in which the page is hidden drops the waiting click, so the page cannot use it
        // when it is shown again.
        Page->Update(false);
        EXPECT_EQ(countOpened(), 0u) << "it was hidden";
        Click("a");
        ++SGameMenuInputWatcher::s_ScreensShownSoFar;
        EXPECT_EQ(countOpened(), 0u) << "the browser would cover a dialog that has come up, and take its keys";
    }
}

TEST_F(PageScripts, RunOneBuddyOperationAtATime)
{
    using enum SGameDrovalinkHost::EBuddyAction;
    // BeginRun was not called, so the handler has no page. BuddyDo then asks for no click, and the
    // refusal comes from `silent` alone.
    EXPECT_EQ(Handler->BuddyDo(Add, "ann", true), kParamFailed);
    EXPECT_EQ(MwMethodErrorText, "Silent must be false.");
    EXPECT_EQ(Handler->BuddyDo(Add, "ann", false), kParamDone);
    EXPECT_EQ(Handler->BuddyDo(Add, "bob", false), kParamFailed);
    EXPECT_EQ(MwMethodErrorText, "Buddy operation not finished, you can not start a new one.");
    // BuddyDo does not wait for the host. The operation reaches its end while BeforeScriptRun
    // resumes it, as would happen before the runs of a script.
    for (int i = 0; i < 2; ++i) Handler->BeforeScriptRun();
    EXPECT_EQ(Member<CGameScriptHandlerBrowser::EBuddyResult>(*Handler, "BuddyDoResult"),
              CGameScriptHandlerBrowser::EBuddyResult::Error);
    EXPECT_EQ(Member<CFastStringInt>(*Handler, "BuddyDoErrorMessage"), u"Nobody.");
}

TEST_F(PageScripts, SendALimitedNumberOfCustomEvents)
{
    Show("");
    // Gives the handler a page without running a script. Without a page, SendCustomEvent would
    // report success and send nothing.
    Handler->BeginRun(*Page, true, {});
    CFastBuffer<CFastStringInt> texts(10);
    EXPECT_EQ(Handler->SendCustomEvent(u"a", texts), kParamDone);
    texts.resize(11);
    EXPECT_EQ(Handler->SendCustomEvent(u"a", texts), kParamFailed);
    const CLogCapture quiet;
    // Together with the event accepted above, 1101 events are sent. The page keeps 1000 of them,
    // so a script that sends without end cannot fill the memory.
    for (int i = 0; i < 1100; ++i) Handler->SendCustomEvent(u"a", {});
    Handler->EndRun();
    EXPECT_EQ(Page->TakeCustomEvents().size(), 1000u);
}

// A link in a text is marked, unless the script of the page hides the marks.
TEST_F(PageScripts, MayHideTheLinksOfTexts)
{
    const CMwNodRef<CControlStyle> style = LoadDefaultControlStyle();
    style->Font = NewFont().Get();
    const auto screen = Add<CControlFrameStyled>("Screen");
    screen->AddControl(*CreateControl<CControlUrlLinks>());
    // Any event switches the marks over. The test can thus choose the frame in which that happens.
    Run("if (PendingEvents.count != 0) Page.LinksInhibited = !Page.LinksInhibited;",
        "<label id='a' text='$l[./i.dds]abc$l'/>");
    Page->DetachFromFrame();
    Page->AttachToFrame(*screen);
    for (int i = 0; i < 4; ++i) Update();
    auto& label = static_cast<CControlText&>(*Find("a").Control);
    CFastStringInt hovered;
    CControlUrlLinks::s_UrlLinkHoverHook = [&](const SUrlLinkInfo& link) { hovered = link.Url; };
    Point(&label);
    // The point lies a little beside the origin of the label, so that it falls on the text of the
    // link.
    CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ = label.GetLocation().Transl - GmVec3{ 0.01f, 0.01f, 0 };
    Frame();
    // The hook is static and holds a reference to the local `hovered`, so it must be gone before
    // the test ends.
    CControlUrlLinks::s_UrlLinkHoverHook = nullptr;
    // The link in the text is relative, "./i.dds", and arrives as a full address based on that of
    // the page.
    EXPECT_EQ(hovered, u"http://h.x/p/i.dds");
    for (const bool isShown : { true, false, true }) {
        ASSERT_TRUE(label.LinkTree);
        EXPECT_EQ(label.LinkTree->Flags.IsVisible, isShown);
        // An event without an element is enough to make PendingEvents non-empty. The marks are
        // checked before each switch, so the loop sees them shown, hidden and shown again.
        Page->AddEvent(EDrovalinkEvent::MouseOut, nullptr);
        Update();
    }
    style->Font = nullptr;
}

TEST_F(PageScripts, KeepVariablesForTheirOwnHost)
{
    SCurrentGame game;
    game.MakeCurrent();
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    game.Profile = profile.Get();
    // The host alone decides: another scheme, port or path on a.x goes on counting from 1 to 2,
    // while b.x starts at 1. The first account to come, `ann`, takes over the value 2 that was
    // kept without an account and gets 3. After that the value is hers: `eve` starts at 1, `ann`
    // goes on to 4, and a visit without an account starts at 1 again. A file has no host, so its
    // script says nothing.
    const struct {
        const char *Url, *Value, *Account = "";
    } pages[] = {
        { "http://a.x/1", "1" },       { "https://a.x:80/2", "2" },   { "http://b.x/", "1" },
        { "http://a.x/", "3", "ann" }, { "http://a.x/", "1", "eve" }, { "http://a.x/", "4", "ann" },
        { "http://a.x/", "1" },        { "file://a.x/", "" },
    };
    for (const auto& [url, value, account] : pages) {
        profile->EnsureAccountSettings().OnlineLogin = account;
        Run("declare persistent Integer N for Page; N += 1; Say(\"\" ^ N);", "",
            { .Url = url, .UsePersistentTraits = true });
        // One update is enough, and a second one would add 1 again and spoil the count.
        Page->Update(true);
        EXPECT_EQ(Out(), value) << url;
    }
}

// Web requests.

TEST_F(PageScripts, DoNotSeeTheWebRequestsOfOtherPages)
{
    CScriptedWebServer web([](const std::string& request) {
        // The long answer has 17 MiB, which is more than a request accepts.
        const bool isLong = request.starts_with("GET /long");
        return WebAnswer("200 OK", isLong ? std::string(17 << 20, 'x') : "hello");
    });
    // The requests are made once, while the list is still empty. When both have ended, the script
    // says the first answer, then the status and the text of the second. "hello12152" therefore
    // means that the long answer gave the status 12152 and no text.
    const std::string text =
        Format("if (Http.Requests.count == 0) { Http.CreateGet(\"%s/a\"); Http.CreateGet(\"%s/long\"); }"
               "else if (Http.Requests[1].IsCompleted && Http.Requests[0].IsCompleted)"
               "{ Say(Http.Requests[0].Result ^ Http.Requests[1].StatusCode ^ Http.Requests[1].Result);"
               "Http.Destroy(Http.Requests[0]); }",
               web.GetUrl().c_str(), web.GetUrl().c_str());
    Run(text, "", { .Url = web.GetUrl() + "/" });
    // The reference keeps the first page alive while the second takes its place in the fixture.
    // The loop has to update it by hand, because Update works on the second page.
    const CMwNodRef<CGameDrovalinkPage> first = Page;
    Run("Say(\"\" ^ Http.Requests.count ^ Xml.Documents.count);");
    for (int i = 0; i < 1000; ++i) {
        first->Update(true);
        Frame();
        PerformWebTransfers(10);
        if (!first->GetFirstChild("out")) break;
        CFastStringInt said;
        first->GetFirstChild("out")->GetMemberText("Value", &said);
        if (!said.empty()) {
            EXPECT_EQ(said, u"hello12152");
            break;
        }
    }
    Update();
    // The second page sees none of the requests of the first, and its 50 slots are all free: the
    // limit counts for each page, not for the handler that both use.
    EXPECT_EQ(Out(), "00");
    EXPECT_EQ(Member<u32>(Page->GetHttp(), "SlotsAvailable"), 50u);
}

TEST_F(PageScripts, ReachNoPrivateHostsAndNoForeignCookies)
{
    CScriptedWebServer web([](const std::string& request) {
        // "/on" sends the client on to "/" and sets no cookie. The other paths set one, so a later
        // request can show whether it was sent back.
        const bool leadsOn = request.starts_with("GET /on");
        return WebAnswer(leadsOn ? "302 Found" : "200 OK", "",
                         leadsOn ? "Location: /\r\n" : "Set-Cookie: jar=1; path=/\r\n");
    });
    // Shows a page with the address `page` and lets its own request manager fetch `url`. The
    // result is the HTTP status, or 12029 if the request was refused.
    const auto get = [&](const std::string& page, const std::string& url) {
        Show("", { .Url = page });
        CNetScriptHttpRequest* request = nullptr;
        EXPECT_EQ(Page->GetHttp().CreateGet(request, url), kParamDone);
        request->Client->WaitForRequests(10000);
        request->Update();
        return request->StatusCode;
    };
    const std::string port = ":" + std::to_string(web.Port);
    EXPECT_EQ(get("http://127.0.0.1/", web.GetUrl()), 200u); // the answer sets a cookie
    for (const std::string host : { "127.0.0.1", "localhost", "2130706433" })
        EXPECT_EQ(get("http://example.org/", "http://" + host + port), 12029u) << host;
    // The part after "#" does not belong to the host, so this page counts as one of example.org
    // and not as a local one.
    EXPECT_EQ(get("http://example.org#.localhost/", web.GetUrl()), 12029u);
    // The address of this page is local, but it was reached by way of another host, and so it
    // loses the right to reach private hosts.
    Show("", { .Url = web.GetUrl(), .IsRedirectedToOtherHost = true });
    EXPECT_FALSE(Page->GetHttp().ReachesPrivateHosts);
    // Only the first request has arrived. The refused ones ended before anything was sent to the
    // server.
    EXPECT_EQ(web.TakeRequests().size(), 1u);
    // The redirect makes two requests out of this one, so three arrive together with the next. The
    // first comes from a page of another host and must not carry the cookie; the last comes from
    // the host's own page and must.
    EXPECT_EQ(get("http://127.0.0.2/", web.GetUrl() + "/on"), 200u);
    EXPECT_EQ(get("http://127.0.0.1/", web.GetUrl()), 200u);
    const std::vector<std::string> requests = web.TakeRequests();
    ASSERT_EQ(requests.size(), 3u);
    EXPECT_EQ(requests[0].find("jar"), std::string::npos);
    EXPECT_NE(requests[2].find("Cookie: jar=1"), std::string::npos);
}

// Pages by strangers cannot include the player's own script libraries. A game server sends the libraries that its pages
// need along with them.
TEST_F(PageScripts, RemotePagesCannotIncludeThePlayersLibraries)
{
    CInstallation files;
    CreateUserFolders();
    files.Disk.Write("user/Scripts/Libs/League.Script.txt", "Text GetKey() { return \"secret\"; }");
    // The library's answer appears in the label. If the library is out of reach, the script does
    // not get as far as writing, and the label stays empty.
    const std::string page = R"(<label id='out'/><script><![CDATA[#Include "Libs/League.Script.txt" as League
        main() { declare CYvLabel Out <=> (Page.GetFirstChild("out") as CYvLabel); Out.Value = League::GetKey(); }
        ]]></script>)";
    const auto show = [&](const char* url, bool isFromServer) {
        Show(page, { .Url = url, .IsFromRemoteServer = isFromServer });
        Update();
        return Out();
    };
    // The address is the same in the first two calls. Where the page came from decides, not what
    // its address says.
    EXPECT_EQ(show("file://Media/a.xml", false), "secret");
    EXPECT_EQ(show("file://Media/a.xml", true), "");
    EXPECT_EQ(show("http://h.x/a.xml", false), "");

    // A web site has installed the page, and has left a locator beside it.
    CSystemPackManager packs;
    packs.SetStdFolders(UserFolders(), kMediaFolder);
    files.Disk.Write("user/Media/a.xml", page);
    // Being installed among the user's files changes nothing by itself. The locator written next,
    // which names a web site as the source, takes the right away.
    EXPECT_EQ(show("file://Media/a.xml", false), "secret");
    files.Disk.Write("user/Media/a.xml.loc", "http://h.x/a.xml");
    EXPECT_EQ(show("file://Media/a.xml", false), "");
}

TEST(PrivateHosts, AreKnownByTheirIpAddresses)
{
    for (const char* host :
         { "localhost", "A.LocalHost.", "127.1", "10.0.0.1", "172.31.0.1", "192.168.1.1", "169.254.0.1", "100.64.0.1",
           "0.0.0.0", "[::1]", "fe80::1", "fd00::1", "::ffff:10.0.0.1" })
        EXPECT_TRUE(IsPrivateHost(host)) << host;
    for (const char* host :
         { "example.org", "notlocalhost", "8.8.8.8", "172.32.0.1", "2a00:1450::1", "::ffff:8.8.8.8" })
        EXPECT_FALSE(IsPrivateHost(host)) << host;
}

// The name of a site does not tell whether the site is in a private network, but IsPrivateHost knows it after the first
// visit.
TEST(PrivateHosts, AreKnownByTheirNamesAfterAVisit)
{
    const std::string name = GetHostName();
    const std::vector<u32> numbers = ResolveHostName(name);
    // Without an address for its own name, the machine gives the test nothing to compare.
    if (numbers.empty()) GTEST_SKIP() << "nobody knows this machine";
    SWebRequest request;
    // The visit need not succeed. It is enough that the name is looked up on the way, so the port
    // does not have to answer.
    request.Url = "http://" + name + ":1/";
    request.Restrictions.NoPrivateRedirect = true;
    const auto visit = StartWebTransfer(request);
    while (!visit->HasEnded) PerformWebTransfers(10);
    // Compares the name with its first address instead of expecting true, so the test holds on
    // machines with a public address as well.
    EXPECT_EQ(IsPrivateHost(name), IsPrivateHost(SockAddrToString({ numbers[0] })));
}
