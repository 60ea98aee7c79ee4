#include "script/engine.h"

#include "tests/scripts.h"

#include <gtest/gtest.h>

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
    script->Settings[0]->SetInteger(300);
    script->Settings[1]->SetText(u"b");
    engine.ExecuteContext(*context, 1);
    EXPECT_EQ(context->TakeLog(), u"600a\n0.0\n300b\n");

    CScriptSettings list = { script->Settings[1]->Copy(), new CScriptSetting };
    SyncScriptSettings(list, script);
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[0]->GetText(), u"b");
    EXPECT_EQ(list[1]->GetInteger(), 600); // new ones come with their default
    EXPECT_EQ(list[1]->Desc, u"Time");
    EXPECT_EQ(CollectChangedScriptSettings(list, script->Settings).size(), 1u);
    MergeScriptSettings(list, script->Settings);
    EXPECT_EQ(list[1]->GetInteger(), 300);

    EXPECT_FALSE(engine.CompileScript("#Include \"MathLib\"", {}, &log)); // it may not include that
    EXPECT_EQ(engine.TakeFailedCompilations().size(), 1u);
    EXPECT_EQ(engine.DestroyScript(script), 0);
    EXPECT_EQ(engine.DestroyScript(script), -1);
}

TEST(ScriptEngine, RunsOneFunctionWithStartValues)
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
    EXPECT_FALSE(engine.CreateContextForFunction(*script, "F", { text }, nullptr));
    EXPECT_FALSE(engine.CreateContextForFunction(*script, "G", { two }, nullptr));
    CScriptExecutionContext* const context = engine.CreateContextForFunction(*script, "F", { two, text }, nullptr);
    ASSERT_TRUE(context);
    for (u32 now = 0; now < 3; ++now) engine.ExecuteContext(*context, now);
    EXPECT_EQ(context->TakeLog(), u"a2\n");
    EXPECT_EQ(context->GetState(), EScriptExecState::Ended);
}

namespace {

// What a script can do to itself through the program.
class CQuit : public CScriptLibraryFunction {
public:
    explicit CQuit(std::function<void()> action) : CScriptLibraryFunction("Quit"), m_Action(std::move(action)) {}
    const SScriptType* Declare(CScriptTypes& types, std::vector<const SScriptType*>*) const override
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
    const std::function<void()> actions[] = {
        [&] { engine.DestroyScript(script); },
        [&] { engine.DestroyContext(context); },
        [&] { engine.StopContext(*context); },
        [&] { engine.DestroyContext(context), engine.StopContext(*context); },
        [&] { engine.ExecuteContext(*context, 0); },
    };
    for (const std::function<void()>& action : actions) {
        CScriptLibraryDefined library{ "Game", {} };
        library.Functions.push_back(std::make_unique<CQuit>(action));
        engine.RegisterLibrary(library);
        SScriptCompilationLog log;
        script = engine.CompileScript("#Include \"Game\"\nmain() { declare T = \"a\"; Quit(); T = T ^ T; yield; }",
                                      { .EngineLibraries = { "Game" } }, &log);
        ASSERT_TRUE(script) << log.GetText();
        context = engine.CreateContext(*script, nullptr);
        engine.ExecuteContext(*context, 0);
        engine.UnregisterLibrary(library);
    }
}
