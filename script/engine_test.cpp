/*
 * Compiles short scripts, runs them step by step on fresh engines, and compares their logs,
 * states, positions and error texts with the expected ones. A context is created from a compiled
 * script, and each ExecuteContext takes it to its next `yield`, its end or an error, so that
 * settings, members or libraries can change between two runs. CTestEffect is the object that
 * scripts work on, while CQuit and CDigits are functions that they call from a library. Such a
 * library must be registered before a script that includes it is compiled, and its name must be
 * among the script's EngineLibraries.
 */
#include "script/engine.h"

#include "core/stream.h"
#include "core/text/format.h"
#include "tests/scripts.h"

#include <gtest/gtest.h>

#include <cmath>

// An object with some of the members that a camera effect shows to its script. `Leave` runs an action of the test.
class CTestEffect : public CMwNod {
    MW_CLASS(CTestEffect, CMwNod)

    void Leave() { std::exchange(OnLeave, {})(); }

    GmVec3 OffsetPos, OffsetRot;
    float Now = 0;
    // Leave moves the action out before it calls it. The action can therefore drop the last
    // reference to this object without destroying the function that is running. It also runs only
    // once: another Leave without a new action throws std::bad_function_call.
    std::function<void()> OnLeave;
};

// Scripts whose ContextClassId is this ClassId reach the members by their bare names, as in
// `Leave()`, or through `This`. The tests repeat the number, so it must change in all places
// together.
MW_CLASS_TABLE(CTestEffect) = {
    .ClassId = 0x01FFD000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Now, .Access = kRead),
        FIELD(OffsetPos),
        FIELD(OffsetRot),
        ACTION(Leave),
    },
};

TEST(ScriptEngine, RunsScriptsWithLibrariesAndSettings)
{
    CScriptEngine engine;
    SScriptCompilationLog log;
    CScript* const script =
        engine.CompileScript("#Include \"MathLib\" as MathLib\n#Setting Limit 600 as \"Time\"\n#Setting Title \"a\"\n"
                             "main() { while (True) { log(Limit ^ Title); yield; log(MathLib::Sin(0.)); } }",
                             { .EngineLibraries = { "MathLib" } }, &log);
    ASSERT_TRUE(script) << log.GetText();
    CScriptExecutionContext* const context = engine.CreateContext(*script, nullptr);
    engine.ExecuteContext(*context, 0);
    // The context is paused inside the loop. New values of settings need no new compilation: the
    // first run has logged 600a, and the second logs the sine, 0.0, then comes back to the top of
    // the loop and logs 300b.
    script->Settings[0]->SetInteger(300);
    script->Settings[1]->SetText(u"b");
    engine.ExecuteContext(*context, 1);
    EXPECT_EQ(context->TakeLog(), u"600a\n0.0\n300b\n");

    // The list differs from the script's settings in two ways: Title comes first, and Limit is
    // missing, with a blank setting in its place. The synchronization keeps the value and place of
    // Title, and Limit takes the place of the blank one, so the size is still 2.
    CScriptSettings list = { script->Settings[1]->Copy(), new CScriptSetting };
    SyncScriptSettings(list, script);
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[0]->GetText(), u"b");
    EXPECT_EQ(list[1]->GetInteger(), 600); // a setting that was missing gets its default
    EXPECT_EQ(list[1]->Desc, u"Time");
    // Title is `b` on both sides, but Limit is 600 in the list and 300 in the script, which makes
    // one change. The merge then brings the 300 into the list.
    EXPECT_EQ(CollectChangedScriptSettings(list, script->Settings).size(), 1u);
    MergeScriptSettings(list, script->Settings);
    EXPECT_EQ(list[1]->GetInteger(), 300);

    // fails, because this script may not include the library
    EXPECT_FALSE(engine.CompileScript("#Include \"MathLib\"", {}, &log));
    EXPECT_EQ(engine.TakeFailedCompilations().size(), 1u);
    EXPECT_EQ(engine.DestroyScript(script), 0);
    EXPECT_EQ(engine.DestroyScript(script), -1);
}

TEST(ScriptEngine, RunsASingleFunctionWithArguments)
{
    CScriptEngine engine;
    SScriptCompilationLog log;
    CScript* const script = engine.CompileScript(
        "declare Integer N;\nVoid F(Integer A, Text B) { yield; N += A; log(B ^ N); }\nVoid F(Integer A) { log(A); }"
        "main() { log(0); }",
        {}, &log);
    ASSERT_TRUE(script) << log.GetText();
    const CScriptSetting::SValue two{ .Type = EScriptType::Integer, .Word = 2 },
        text{ .Type = EScriptType::Text, .Text = u"a" };
    // The types of the values choose the overload. F takes an Integer, or an Integer and a Text,
    // but not a Text alone, and there is no G at all.
    EXPECT_FALSE(engine.CreateContextForFunction(*script, "F", { text }, nullptr));
    EXPECT_FALSE(engine.CreateContextForFunction(*script, "G", { two }, nullptr));
    CScriptExecutionContext* const context = engine.CreateContextForFunction(*script, "F", { two, text }, nullptr);
    ASSERT_TRUE(context);
    // The first run pauses at `yield`, the second adds 2 to N, which was 0, and logs a2, and the
    // third finds the context over and logs nothing more. The 0 of main is missing from the log,
    // because F runs instead of main.
    for (u32 now = 0; now < 3; ++now) engine.ExecuteContext(*context, now);
    EXPECT_EQ(context->TakeLog(), u"a2\n");
    EXPECT_EQ(context->GetState(), EScriptExecState::Ended);
}

TEST(ScriptEngine, ShowsScriptsToADebugger)
{
    CScriptEngine engine;
    SScriptCompilationLog log;
    const char* const text = "#BeginSection \"S\"\nVoid F() {\n yield; }\n#EndSection\n#Include \"S\"\n"
                             "main() { F(); yield; log(1 / 0); }";
    CScript* const script = engine.CompileScript(text, { .DebuggerVisible = true, .KeepSource = true }, &log);
    CScript* const hidden = engine.CompileScript("yield;", {}, &log);
    ASSERT_TRUE(script && hidden) << log.GetText();
    EXPECT_EQ(script->KeptSource, WidenLatin1(text));
    CScriptExecutionContext* const context = engine.CreateContext(*script, nullptr);
    engine.CreateContext(*hidden, nullptr);
    // The second script was compiled without DebuggerVisible, so its context is not in the list
    // even with all bits of the mask set.
    EXPECT_EQ(engine.ListDebuggableContexts(0xFFFFFFFF), std::vector{ context });
    EXPECT_TRUE(engine.ListDebuggableContexts(0x80).empty());
    const auto position = [&] {
        const SScriptPosition now = context->GetPosition();
        return Format("%s %d %d", ToUtf8(now.FileName).c_str(), now.Line, now.Column);
    };
    // The position is taken once before the first run, where the name is empty and both numbers
    // are 0, then after each of three runs, and once more after the stop, which must not change
    // it.
    CFastString positions = position();
    for (u32 i = 0; i < 3; ++i) {
        engine.ExecuteContext(*context, i);
        positions += "," + position();
    }
    engine.StopContext(*context);
    EXPECT_EQ(positions + "," + position(), " 0 0,S 3 8, 6 21, 6 31, 6 31");

    // Without a ContextClassId, the script has no member `Now`. The error is reported at the `=`,
    // which is column 4 when counted from 0.
    EXPECT_FALSE(engine.CompileScript("Now = 1;\nlog(2);", {}, &log));
    const std::vector<CScriptEngine::SFailedCompilation> failures = engine.TakeFailedCompilations();
    ASSERT_EQ(failures.size(), 1u);
    EXPECT_EQ(failures[0].SourceText, u"Now = 1;\nlog(2);");
    EXPECT_EQ(failures[0].Log.FirstError()->Column, 4);
    EXPECT_TRUE(engine.TakeFailedCompilations().empty());
}

namespace {

// A library function that runs an action of the test, such as destroying the script that calls it.
class CQuit : public CScriptLibraryFunction {
public:
    explicit CQuit(std::function<void()> action) : CScriptLibraryFunction("Quit"), m_Action(std::move(action)) {}
    // Leaves `parameters` untouched, so scripts call the function without arguments.
    const SScriptType* GetSignature(CScriptTypes& types, std::vector<const SScriptType*>*) const override
    {
        return types.Get(EScriptType::Void);
    }
    void Invoke(CScriptExecutionContext&, std::span<const SScriptSlot>, SScriptSlot&) const override { m_Action(); }

private:
    std::function<void()> m_Action;
};

} // namespace

TEST(ScriptEngine, AScriptMayDestroyItself)
{
    CScriptEngine engine;
    CScript* script = nullptr;
    CScriptExecutionContext* context = nullptr;
    CMwNodRef<CTestEffect> nod;
    // The actions capture the variables by reference, because `script`, `context` and `nod` get
    // new values in each round. In the fourth action, StopContext still gets a valid context,
    // since the destruction before it waits for the end of the run.
    const std::function<void()> actions[] = {
        [&] { engine.DestroyScript(script); },
        [&] { engine.DestroyContext(context); },
        [&] { engine.StopContext(*context); },
        [&] { engine.DestroyContext(context), engine.StopContext(*context); },
        [&] { engine.ExecuteContext(*context, 0); },
        [&] { nod = {}; },
    };
    // Six actions and three ways to call them make 18 rounds. After the call, the script still
    // uses its text T and the member `Now`, so its values must outlive an action that destroys the
    // script or the context.
    for (const std::function<void()>& action : actions)
        for (const char* call : { "Quit()", "Leave()", "This.Leave()" }) {
            CScriptLibraryDefined library{ "Game", {} };
            library.Functions.push_back(std::make_unique<CQuit>(action));
            engine.RegisterLibrary(library);
            nod = new CTestEffect;
            nod->OnLeave = action;
            SScriptCompilationLog log;
            script = engine.CompileScript(CFastString("#Include \"Game\"\nmain() { declare T = \"a\"; ") + call +
                                              "; T = T ^ Now; yield; }",
                                          { .ContextClassId = 0x01FFD000, .EngineLibraries = { "Game" } }, &log);
            ASSERT_TRUE(script) << log.GetText();
            context = engine.CreateContext(*script, nod.Get());
            engine.ExecuteContext(*context, 0);
            // The library ends with this round, and the engine keeps just a pointer to it. If it
            // stayed registered, the next library named Game would be ignored, and the script
            // would call into the old one.
            engine.UnregisterLibrary(library);
        }
    // Earlier rounds may have destroyed their contexts, but the last action drops only the object,
    // so this context still exists. Unregistering the library has not replaced its Error state by
    // Stopped.
    EXPECT_EQ(context->GetState(), EScriptExecState::Error);
    EXPECT_TRUE(context->GetErrorText().ends_with(u" : Now")); // the script ends at `Now`, because its object is gone
}

TEST(ScriptEngine, ExceptionsInCalledFunctionsBecomeScriptErrors)
{
    CScriptEngine engine;
    CScriptLibraryDefined library{ "Game", {} };
    library.Functions.push_back(std::make_unique<CQuit>([] { throw std::bad_alloc(); }));
    engine.RegisterLibrary(library);
    SScriptCompilationLog log;
    CTestEffect nod;
    nod.OnLeave = [] { throw CClassicBufferException(); };
    for (const char* name : { "Quit", "Leave" }) {
        CScript* const script =
            engine.CompileScript(CFastString("#Include \"Game\"\nmain() { ") + name + "(); }",
                                 { .ContextClassId = 0x01FFD000, .EngineLibraries = { "Game" } }, &log);
        ASSERT_TRUE(script) << log.GetText();
        CScriptExecutionContext* const context = engine.CreateContext(*script, &nod);
        engine.ExecuteContext(*context, 0);
        // A context that stayed in the list of running ones after an exception would hold back
        // later destructions, which wait until no script runs.
        EXPECT_FALSE(engine.GetRunningContext());
        EXPECT_TRUE(ToUtf8(context->GetErrorText())
                        .ends_with(CFastString("The procedure ") + name + " failed to complete : \n\t"));
    }
}

TEST(ScriptEngine, ScriptsStopWhenTheirLibraryIsUnregistered)
{
    CScriptEngine engine;
    auto library = std::make_unique<CScriptLibraryDefined>();
    library->Name = "Game";
    library->Functions.push_back(std::make_unique<CQuit>([] {}));
    engine.RegisterLibrary(*library);
    const CScriptLibraryDefined namesake{ "Game", {} };
    engine.RegisterLibrary(namesake);
    // The second library was not added, because the name was taken. Removing it must compare
    // addresses: a comparison of names would remove the first library, which is still in use.
    engine.UnregisterLibrary(namesake);
    EXPECT_EQ(engine.GetLibrary("Game"), library.get());

    SScriptCompilationLog log;
    CScript* const script = engine.CompileScript("#Include \"Game\"\nmain() { while (True) { Quit(); yield; } }",
                                                 { .EngineLibraries = { "Game" } }, &log);
    ASSERT_TRUE(script) << log.GetText();
    CScriptExecutionContext &running = *engine.CreateContext(*script, nullptr), &later = running;
    engine.ExecuteContext(running, 0);
    engine.UnregisterLibrary(*library);
    // Destroys the function that the paused script would call next. The next run must therefore
    // find the context stopped and not go on into the loop.
    library = nullptr;
    engine.ExecuteContext(running, 1);
    EXPECT_EQ(running.GetState(), EScriptExecState::Stopped);
    later.Reset();
    engine.ExecuteContext(later, 2);
    EXPECT_EQ(later.GetErrorText(), u"[2, 29] Function Quit not found");
}

namespace {

class CDigits : public CScriptLibraryFunction {
public:
    CDigits() : CScriptLibraryFunction("Digits") {}
    const SScriptType* GetSignature(CScriptTypes& types, std::vector<const SScriptType*>* parameters) const override
    {
        // The types come from the table of the script that asks. The function keeps none of them,
        // so one object can serve scripts with different tables.
        parameters->push_back(types.Get(EScriptType::Integer));
        return types.List(types.Get(EScriptType::Integer));
    }
    void Invoke(CScriptExecutionContext&, std::span<const SScriptSlot> arguments, SScriptSlot& result) const override
    {
        // Adds the lowest digit first: 12 gives 2, then 1. Zero gives an empty list, and the
        // digits of a negative number are negative or zero. The cast relies on the list type in
        // GetSignature, for which `result` starts as an empty array.
        for (s32 rest = arguments[0].Integer; rest != 0; rest /= 10)
            static_cast<SScriptArray&>(*result.Payload).Add({ .Integer = rest % 10 });
    }
};

} // namespace

TEST(ScriptEngine, ScriptsShareALibrary)
{
    CScriptEngine engine;
    CScriptLibraryDefined library{ "Numbers", {} };
    library.Functions.push_back(std::make_unique<CDigits>());
    engine.RegisterLibrary(library);
    std::vector<CScriptExecutionContext*> contexts;
    for (const char* first : { "declare Text[Text] A;", "declare Real[][] A; declare Int3 B;" }) {
        SScriptCompilationLog log;
        CScript* const script = engine.CompileScript(
            CFastString("#Include \"Numbers\" as N\nmain() { ") + first +
                " declare Integer[][] All; for (I, 12, 13) { All.add(N::Digits(I)); yield; } log(All); }",
            { .EngineLibraries = { "Numbers" } }, &log);
        ASSERT_TRUE(script) << log.GetText();
        contexts.push_back(engine.CreateContext(*script, nullptr));
    }
    // The contexts take turns, so each one is paused while the other calls the same function. Two
    // runs add the digits of 12 and 13, and the third leaves the loop and logs the list.
    for (u32 now = 0; now < 3; ++now)
        for (CScriptExecutionContext* context : contexts) engine.ExecuteContext(*context, now);
    for (CScriptExecutionContext* context : contexts) EXPECT_EQ(context->TakeLog(), u"[[2, 1], [3, 1]]\n");
}

// New effects and plug-ins start with these texts. The texts must run as they are, and also when the author removes the
// comment marks before their code.
TEST(ScriptEngine, DefaultScriptsOfEffectsAndPluginsRun)
{
    CFastString effect = "#RequireContext CGameCtnMediaBlockCameraEffectScript\n#Include \"MathLib\" as MathLib\n"
                         "// each frame, the script may update\n"
                         "// - OffsetPos[0], OffsetPos[1], OffsetPos[2] (in meters)\n"
                         "// - OffsetRot[0], OffsetRot[1], OffsetRot[2] (pitch, yaw, rolll in radians)\n\n"
                         "while(True) {\n//\tOffsetPos[1] = MathLib::Sin(1.*Now*6);\n"
                         "//\tOffsetRot[0] = MathLib::Sin(1.*Now*2);\n\tyield;\n}";
    CFastString uncommented = effect;
    // Only the lines of code have a tab behind the comment marks. The explanations have a space
    // there, and stay comments.
    Replace(uncommented, "//\t", "\t", 0, kReplaceAll);
    const struct {
        CFastString Text;
        float Offset, Turn;
    } cases[] = {
        { "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}", 0, 0 },
        { effect, 0, 0 },
        { uncommented, std::sin(3.f), std::sin(1.f) },
    };
    // The texts require classes that do not exist here. The aliases let both names stand for
    // CTestEffect, so the texts can be compiled unchanged.
    const SScriptClassAlias aliases[] = { { "CTestEffect", "CGameCtnMediaBlockCameraEffectScript" },
                                          { "CTestEffect", "CGameCtnEditorPluginScriptHandler" } };
    for (const auto& [text, offset, turn] : cases) {
        SCOPED_TRACE(text);
        CScriptEngine engine;
        SScriptCompilationLog log;
        CScript* const script = engine.CompileScript(text,
                                                     { .ContextClassId = 0x01FFD000,
                                                       .ClassAliases = aliases,
                                                       .RequireContextRequired = true,
                                                       .EngineLibraries = { "MathLib", "TextLib" } },
                                                     &log);
        ASSERT_TRUE(script);
        EXPECT_EQ(log.GetText(), "Script compilation ended successfully.\r\n");
        CTestEffect nod;
        CScriptExecutionContext* const context = engine.CreateContext(*script, &nod);
        // The second run must read `Now` again. With 0.5, the angles are 0.5 * 6 = 3 for
        // OffsetPos[1], which is y, and 0.5 * 2 = 1 for OffsetRot[0], which is x. Values left from
        // the first run would be the sines of 1.5 and 0.5.
        for (const float now : { 0.25f, 0.5f }) {
            nod.Now = now;
            engine.ExecuteContext(*context, u32(now * 1000));
        }
        EXPECT_EQ(context->GetState(), EScriptExecState::Suspended);
        EXPECT_FLOAT_EQ(nod.OffsetPos.y, offset);
        EXPECT_FLOAT_EQ(nod.OffsetRot.x, turn);
    }
}
