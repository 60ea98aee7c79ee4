/*
 * Runs small scripts in a script engine and checks what the script debugger in the system overlay
 * shows of them. The fixture builds the controls under fixed names and reads the rows, the console
 * and the code back through those names. Running a script and showing the result are separate
 * steps: ExecuteContext runs it, and Update lets the overlay look at the engine. A test can
 * therefore decide whether a script still exists when the debugger looks.
 */
#include "game/hud/overlay/script_debugger.h"

#include "control/button.h"
#include "control/editors/script_console.h"
#include "control/editors/script_editor.h"
#include "control/entry.h"
#include "control/lists/list_card.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "game/drovalink/script_handler.h"
#include "input/desc.h"
#include "input/keys.h"
#include "script/engine.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

// The debugger in the system overlay, which creates it and passes it the keys.
struct ScriptDebugger : ControlScene, SGameOverlayHost {
    ScriptDebugger()
    {
        Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        Add<CControlScriptConsole>(*Panel, "ScriptConsole");
        Add<CControlQuad>(*Panel, "QuadBG");
        const auto full = Add<CControlFrame>(*Panel, "FrameFullMode");
        Add<CControlScriptEditor>(*full, "ScriptCode");
        for (const char* name : { "ListDebugInstances", "ListDebugCompils" }) {
            const auto list = Add<CControlListCard>(*full, name);
            const auto row = CreateControl<CControlFrame>();
            Add<CControlEntry>(*row, "EntryName");
            Add<CControlButton>(*row, "ButtonSelection");
            Add<CControlQuad>(*row, "QuadSelected");
            list->CardsModels.emplace_back(row.Get());
        }
        Root->Id = CMwId("FrameSystemOverlay");
        Add<CControlFrame>("FrameToolBar");
        Overlay->Overlay = Scene;
        Overlay->Init(*this);
        Overlay->SetToolBarForced(true, 2); // otherwise the game gets the key that opens the debugger
        Update();
    }
    bool IsKeyDown(u32 key) const override { return key == SInputKey("LCONTROL"); }
    // The key stands in the upper 16 bits of the event's value, and IsKeyDown reports the left
    // control key as held, so this is Ctrl+G. From closed, one press opens the reduced form, a
    // second one the full form, and a third closes the debugger.
    void PressKey() { EXPECT_TRUE(Overlay->OnInputEvent({ Input("_TextChar"), SInputKey("G") << 16 })); }
    void Update()
    {
        Overlay->Update(0);
        Frame();
    }

    // Compiles a script and creates its context, but does not run it. A text that does not compile
    // throws the compiler's message, so no test goes on with a null script.
    CScriptExecutionContext& Start(const char* name, const char* text)
    {
        SScriptCompilationLog log;
        CScript* const script =
            CScriptEngine::Get()->CompileScript(text, { .DebuggerVisible = true, .KeepSource = true }, &log);
        if (!script) throw std::runtime_error(log.GetText());
        CScriptExecutionContext& context = *CScriptEngine::Get()->CreateContext(*script, nullptr);
        context.Name = Widen(name);
        return context;
    }
    // Runs the script up to its next yield, its end or an error, then shows the result. A script
    // with several yields needs one call for each part.
    void Run(CScriptExecutionContext& context)
    {
        CScriptEngine::Get()->ExecuteContext(context, 0);
        Update();
    }
    template <class T> T& Find(const char* name) const { return *FindNamed<T>(Panel.Get(), name); }
    CFastString Console() const
    {
        return ToUtf8(Member<CFastStringInt>(Find<CControlScriptConsole>("ScriptConsole"), "HistoryText"));
    }
    CFastString Code() const { return ToUtf8(Find<CControlScriptEditor>("ScriptCode").GetText()); }
    // Returns the texts of the rows, with a star at the selected one.
    CFastString Rows(const char* list) const
    {
        CFastString rows;
        auto& cards = Find<CControlListCard>(list);
        for (u32 i = 0; i < cards.GetListCardCount(); ++i) {
            CControlBase* const row = cards.GetListCard(i);
            rows += ToUtf8(FindNamed<CControlEntry>(row, "EntryName")->String);
            rows += FindControlByName(row, "QuadSelected")->GetIsVisible() ? "* " : " ";
        }
        return rows;
    }

    const CMwNodRef<CControlFrame> Panel = Add<CControlFrame>("FrameScriptDebugger");
    const CMwNodRef<CGameSystemOverlay> Overlay = new CGameSystemOverlay;
};

} // namespace

TEST_F(ScriptDebugger, OpensAtTheScriptThatFails)
{
    Run(Start("Fine", "log(\"fine \"); yield;"));
    EXPECT_FALSE(Panel->GetIsVisible());
    CScriptExecutionContext& failing = Start("Bad", "log(\"bad \");\nlog(1 / 0);");
    Run(failing);
    EXPECT_TRUE(Find<CControlBase>("FrameFullMode").GetIsVisible());
    EXPECT_EQ(Rows("ListDebugInstances"), "$3F3Fine $F33Bad* ");
    // In the full form the console shows the output of the selected script alone, so "fine " is
    // missing although it was logged earlier. The 2 in the message is the line, counted from 1.
    EXPECT_EQ(Console(), "bad \n[2, 10] Division by zero\n");
    EXPECT_EQ(Code(), "log(\"bad \");\nlog(1 / 0);");
    Run(failing); // a script that has failed does not run again, so it logs nothing
    EXPECT_EQ(Console(), "bad \n[2, 10] Division by zero\n");

    FindControlByName(Find<CControlListCard>("ListDebugInstances").GetListCard(0), "ButtonSelection")->OnAction();
    Update();
    EXPECT_EQ(Console(), "fine \n");
    CScriptEngine::Get()->DestroyContext(&failing);
    Update();
    EXPECT_EQ(Rows("ListDebugInstances"), "$3F3Fine* ");

    PressKey();
    EXPECT_FALSE(Panel->GetIsVisible());
    PressKey();
    Run(Start("Worse", "log(1 / 0);"));
    // The player has opened the debugger in its reduced form. An error does not switch it to the full one.
    EXPECT_FALSE(Find<CControlBase>("FrameFullMode").GetIsVisible());
    // The reduced form shows the output of the scripts together, in the order in which they ran,
    // and keeps that of "Bad", whose context is already destroyed.
    EXPECT_EQ(Console(), "fine \nbad \n[2, 10] Division by zero\n[1, 10] Division by zero\n");
    EXPECT_EQ(Code(), "");
}

TEST_F(ScriptDebugger, KeepsItsSelectionWhenAnotherScriptEnds)
{
    CScriptExecutionContext& first = Start("First", "yield;");
    Run(first);
    Run(Start("Bad", "log(1 / 0);"));
    Run(Start("Last", "log(\"last \"); yield;"));
    // "Bad" is selected at index 1. With "First" gone it moves to index 0, and a selection kept as
    // an index would now point to "Last".
    CScriptEngine::Get()->DestroyContext(&first);
    Update();
    EXPECT_EQ(Rows("ListDebugInstances"), "$F33Bad* $3F3Last ");
    EXPECT_EQ(Console(), "[1, 10] Division by zero\n");
    EXPECT_EQ(Code(), "log(1 / 0);");
}

TEST_F(ScriptDebugger, HighlightsTheClassAliasesOfTheShownScript)
{
    auto& code = Find<CControlScriptEditor>("ScriptCode");
    // Formats the alias alone with the editor's present coloring. The first run has this color if
    // the coloring knows the alias as a class name.
    const auto hasClassName = [&] {
        std::vector<CControlTextEdition::SRun> runs;
        code.SyntaxColoring.Format(U"CYvLabel", nullptr, &runs);
        return runs.at(0).Color == GmVec4(0.5f, 1, 0.5f, 1);
    };
    constexpr SScriptClassAlias kLabel{ "CGameDrovalinkLabel", "CYvLabel" };
    constexpr const char* kText = "declare CYvLabel L; log(1 / 0);";
    // With a count of 0 the alias list is empty, so CYvLabel is unknown and the text does not
    // compile. Both passes use the same text, so a different color comes from the aliases of the
    // shown script.
    for (const u32 aliasCount : { 1, 0 }) {
        SScriptCompilationLog log;
        CScript* const script = CScriptEngine::Get()->CompileScript(
            kText, { .ClassAliases = { &kLabel, aliasCount }, .DebuggerVisible = true, .KeepSource = true }, &log);
        EXPECT_EQ(bool(script), aliasCount == 1) << log.GetText();
        if (script) Run(*CScriptEngine::Get()->CreateContext(*script, nullptr));
        Update();
        // A script that did not compile has no context that could fail and be selected, so its row
        // is clicked here. The first pass has left the debugger open in its full form.
        if (!script)
            FindControlByName(Find<CControlListCard>("ListDebugCompils").GetListCard(0), "ButtonSelection")->OnAction();
        Update();
        EXPECT_EQ(Code(), kText);
        EXPECT_EQ(hasClassName(), aliasCount == 1);
    }
}

// The debugger opens only for the first of several equal errors, because a script may fail again and again.
TEST_F(ScriptDebugger, OpensOnceForAFailure)
{
    // Each round compiles the same text and destroys its context, so the error has to be
    // remembered apart from the context to be recognized in the later rounds.
    for (const bool isNew : { true, false, false }) {
        CScriptExecutionContext& failing = Start("Page", "log(1 / 0);");
        Run(failing);
        EXPECT_EQ(Panel->GetIsVisible(), isNew);
        if (isNew) PressKey();
        CScriptEngine::Get()->DestroyContext(&failing);
        Update();
    }
}

// An error in a page does not open the debugger: players have seldom written the page, and want to go on driving.
TEST_F(ScriptDebugger, StaysClosedWhenAPageScriptFails)
{
    const CMwNodRef<CGameDrovalinkScriptHandler> handler = new CGameDrovalinkScriptHandler;
    // The texts differ, because a repeated error would not open the debugger anyway and the second
    // round would prove nothing.
    for (const char* number : { "1", "2" }) {
        SCOPED_TRACE(number);
        CScriptEngine& engine = *CScriptEngine::Get();
        SScriptCompilationLog log;
        CScript* const script = engine.CompileScript(CFastString("main() { log(") + number + " / 0); }",
                                                     handler->GetCompileSettings(), &log);
        ASSERT_TRUE(script) << log.GetText();
        Run(*engine.CreateContext(*script, handler.Get()));
        EXPECT_FALSE(Panel->GetIsVisible());
        engine.ExecuteContext(*engine.CreateContext(*script, handler.Get()), 0);
        engine.DestroyScript(script); // the script is gone before the debugger looks at it
        Update();
        EXPECT_FALSE(Panel->GetIsVisible());
    }
    PressKey();
    Update();
    EXPECT_NE(Console().find("Division by zero"), std::string::npos);
}

TEST_F(ScriptDebugger, ListsScriptsThatDidNotCompile)
{
    EXPECT_THROW(Start("", "log(1);\nlog(;"), std::runtime_error);
    PressKey();
    PressKey();
    Update();
    EXPECT_EQ(Rows("ListDebugCompils"), "$FF3 Compilation Failed ");
    FindControlByName(Find<CControlListCard>("ListDebugCompils").GetListCard(0), "ButtonSelection")->OnAction();
    Update();
    EXPECT_EQ(Rows("ListDebugCompils"), "$FF3 Compilation Failed* ");
    EXPECT_EQ(Code(), "log(1);\nlog(;");
    EXPECT_EQ(Find<CControlScriptEditor>("ScriptCode").GetCursorPosition().Line, 2u);
}

// The debugger also reports the errors of scripts that are gone before it looks at them, such as those of clips.
TEST_F(ScriptDebugger, ReportsErrorsOfScriptsThatAreAlreadyGone)
{
    for (u32 i = 0; i < 2; ++i) {
        CScriptExecutionContext& failing = Start("Bad", "log(\"bad \");\nlog(1 / 0);");
        // Run would not do here, because it updates the debugger while the context still exists.
        CScriptEngine::Get()->ExecuteContext(failing, 0);
        CScriptEngine::Get()->DestroyContext(&failing);
        Update();
    }
    EXPECT_TRUE(Find<CControlBase>("FrameFullMode").GetIsVisible());
    // Two equal failures give one row and one message. The row stands among the compilations,
    // since no context is left to list, and the logged "bad " is no longer shown.
    EXPECT_EQ(Rows("ListDebugCompils"), "$FF3 Compilation Failed* ");
    EXPECT_EQ(Console(), "[2, 10] Division by zero");
    EXPECT_EQ(Code(), "log(\"bad \");\nlog(1 / 0);");
    EXPECT_EQ(Find<CControlScriptEditor>("ScriptCode").GetCursorPosition().Line, 2u);
}

TEST_F(ScriptDebugger, ForgetsTheOldestOutput)
{
    // T starts with 16 characters and is doubled 13 times: 16 * 8192 = 0x20000. With its line
    // break it has 0x20001, kept whole as the newest text. "x" and its break would make 0x20003,
    // which is cut to 0x20000. The last text has 0x20001 characters and a break, so 0x20002 remain
    // and the older output is gone.
    CScriptExecutionContext& context =
        Start("", "declare T = \"0123456789abcdef\"; declare I = 0; while (I < 13) { T ^= T; I += 1; }"
                  "log(T); yield; log(\"x\"); yield; log(T ^ \"y\"); yield;");
    PressKey();
    const size_t sizes[] = { 0x20001, 0x20000, 0x20002 }; // old output is cut off, but the newest text stays whole
    for (const size_t size : sizes) {
        Run(context);
        EXPECT_EQ(Console().size(), size);
    }
}
