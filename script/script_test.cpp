/*
 * Compiles small scripts, runs them and compares their logs and error texts with what is expected.
 * A table of programs covers the results of the language, and the tests after it cover the limits
 * on work, memory, nesting and time, as well as pauses. Some of these limits are static members
 * that all scripts in the process share, so a test that changes one has to put the old value back
 * before it ends.
 */
#include "core/text/format.h"
#include "platform/processor_time.h"
#include "script/library.h"
#include "tests/scripts.h"

#include <gtest/gtest.h>

namespace {

// Log is the full output, including what was written before an error. An empty Error means that
// the program must end without one.
struct SProgram {
    const char* Text;
    const char* Log;
    const char* Error = "";
};
// A macro, so that it can be joined to a position written before it as a literal. It has to match
// the message to the letter, spelling included.
#define TOO_MUCH "This script is consumming too many ressources. It has been stopped to prevent performance issues."

// Integers wrap around, so 2147483647 + 1 logs -2147483648. Their division drops the fraction, so
// -7 / 2 gives -3 and -7 % 2 gives -1.
constexpr SProgram kPrograms[] = {
    // Numbers
    { "log(2147483647 + 1); log(-2147483648 / -1); log(-2147483648 % -1);", "-2147483648\n-2147483648\n0\n" },
    { "declare N = 7; log(N / 2); log(-N / 2); log(-N % 2); log(N * N - 1);", "3\n-3\n-1\n48\n" },
    { "log(1 + 2.5); log(7 / 2.); log(100000. * 100000.); log(-3.);", "3.5\n3.5\n1e+10.0\n-3.0\n" },
    { "log(1 == 1. && 2 > 1.5 && !(1. >= 2) && 3 != 4);", "True\n" },
    // Vectors
    { "log(2.5 * <1, 2, 3>); log(<1, 2, 3> * 2); log(<5., 7.> - <1., 2.>); log(-<1., 2., 3.>);",
      "<2.5, 5.0, 7.5>\n<2, 4, 6>\n<4.0, 5.0>\n<-1.0, -2.0, -3.0>\n" },
    { "declare V = <1., 2., 3.>; V.X = V.Z; V[1] = 9.; V = <V.Y, V.X, 0.>; log(V); log(<1., 2.> == <1.000001, 2.>);",
      "<9.0, 3.0, 0.0>\nTrue\n" },
    // Texts
    { "declare T = \"a\"; T = T ^ 1 ^ True; T ^= T; log(T); log(\"Z\" < \"a\" && \"a\" <= \"ab\" && \"a\" != \"b\");",
      "a1Truea1True\nTrue\n" },
    { "log(\"\"\"a{{{1 + 1}}}b{{{<1, 2, 3>}}}\n\"\"\");", "a2b<1, 2, 3>\n\n" },
    // Arrays are values: none of them changes another.
    { "declare A = [1, 2]; declare B = A; B[0] = 5; log(A); log(B);", "[1, 2]\n[5, 2]\n" },
    { "declare M = [[1, 2], [3, 4]]; declare N = M; M[0][1] = M[1][0] + 5; M[M[0].count - 1].add(6); log(M); log(N);",
      "[[1, 8], [3, 4, 6]]\n[[1, 2], [3, 4]]\n" },
    { "declare K = [\"a\" => 1, \"a\" => 2]; K[\"b\"] = 3; log(K); log(K[\"a\"]); log(K.keyof(3)); log(K.count);",
      "[a=>1, a=>2, b=>3]\n1\nb\n3\n" },
    { "declare A = [3, 1, 2]; log(A.sort()); log(A); log(A.keyof(2)); log(A.keyof(9)); log(A.exists(1));"
      "log(A.existskey(3)); log(A.remove(3)); log(A.removekey(5)); log(A.removekey(0)); log(A); A.clear(); log(A);",
      "[1, 2, 3]\n[3, 1, 2]\n2\n-1\nTrue\nFalse\nTrue\nFalse\nTrue\n[2]\n[]\n" },
    { "declare K = [2 => \"b\", 1 => \"b\", 3 => \"a\"]; log(K.sort()); log(K.sortkey());",
      "[3=>a, 2=>b, 1=>b]\n[1=>b, 2=>b, 3=>a]\n" },
    { "declare Integer[Text] K; for (I, 1, 100) { K[\"\" ^ I] = I; } K.removekey(\"50\"); K[\"101\"] = 1;"
      "log(K[\"99\"] + K.count); log(K.existskey(\"50\")); log(K.keyof(51));",
      "199\nFalse\n51\n" },
    { "declare V = [<1, 2, 3>]; V[0].Y = 7; log(V); declare W = [<1., 1.> => 2]; log(W[<1., 1.000001>]);",
      "[<1, 7, 3>]\n2\n" },
    // Loops and branches
    { "for (I, 3, 1) { log(I); } for (I, -1, 1) { log(I); } for (I, 2147483646, 2147483647) { log(I); }",
      "-1\n0\n1\n2147483646\n2147483647\n" },
    { "declare N = 0; while (True) { N += 1; if (N == 2) continue; if (N > 4) break; log(N); } log(\"end\");",
      "1\n3\n4\nend\n" },
    { "declare A = [1, 2]; foreach (V, A) { A.add(V); } log(A); foreach (K => V in [\"x\" => 5]) { log(K ^ V); }",
      "[1, 2, 1, 2]\nx5\n" },
    { "for (I, 1, 3) { switch (I) { case 1: { log(\"one\"); } case 2: { break; } default: { log(\"?\"); } } }",
      "one\n" },
    { "declare N = 1; { declare N = 2; log(N); } log(N); if (N == 1) { return; } log(\"no\");", "2\n1\n" },
    { "declare N = 0; meanwhile (N < 3) { N = N + 1; log(N); } log(\"end\");", "1\n2\n3\nend\n" },
    { "+++A+++ log(1); ---A--- +++None+++", "1\n" },
    // Variables without a value begin with the default of their type.
    { "declare Integer I; declare Text T; declare Vec3 V; declare Ident D; declare Real[] R; declare Iso4 P; log(I ^ "
      "T);"
      "log(V); log(D); log(R); log(P); declare X = Integer[Text]; log(X); log(Null == Null);",
      "0\n<0.0, 0.0, 0.0>\nNullId\n[]\n*UNPRINTABLE DATA*\n[]\nTrue\n" },
    // Functions. Arguments are evaluated from the last to the first.
    { "Integer G(Integer N) { log(N); return N; } Integer F(Integer A, Integer B) { return A - B; }"
      "Text F(Real A, Real B) { return \"\" ^ A ^ B; } main() { log(F(G(1), G(2))); log(F(1., 2.)); log([G(3), G(4)]); "
      "}",
      "2\n1\n-1\n1.02.0\n4\n3\n[3, 4]\n" },
    { "declare Integer N; declare Text[] T; Void Add(Text X) { N += 1; T.add(X); T[0] = X; if (N > 1) { return; } "
      "log(N); }"
      "main() { Add(\"a\"); Add(\"b\"); log(N); log(T); }",
      "1\n2\n[b, b]\n" },
    { "declare Integer N; Boolean Next() { N += 1; return N < 3; } Integer Fib(Integer I) { if (I < 2) { return I; }"
      "return Fib(I - 1) + Fib(I - 2); } main() { while (Next()) { log(N); } wait(!Next()); log(N);"
      "N = 0; meanwhile (Next()) { log(Fib(N + 5)); } log(Fib(8)); }",
      "1\n2\n4\n8\n13\n21\n" },
    { "Integer[] F(Integer[] A) { declare B = A; B.add(1); return B; } main() { declare C = [0]; log(F(F(C))); log(C); "
      "}",
      "[0, 1, 1]\n[0]\n" },
    { "log(\"a\x01\tb\");", "a\tb\n" }, // logs keep no control characters but tabs and line ends
    { "log(\"S\xFC"
      "d\");",
      "Süd\n" }, // scripts in old files may be in Latin-1
    // Errors name the place just behind the expression that ran last.
    { "log(1 / 0);", "", "[1, 10] Division by zero" },
    { "declare Z = 0.;\nlog(1. / Z);", "", "[2, 11] Division by zero" },
    { "declare N = 0; if (True) { N = 1; } else { N = 2; } log(1 / (N - 1));", "", "[1, 67] Division by zero" },
};

} // namespace

TEST(Script, ProgramsGiveTheSameLogWithAndWithoutPauses)
{
    for (const SProgram& program : kPrograms) {
        SCOPED_TRACE(program.Text);
        const SScriptResult result = RunScript(program.Text);
        EXPECT_EQ(result.Log, program.Log);
        EXPECT_EQ(result.Error, program.Error);
        // The expected position of an error fits the text as written, whereas WithPauses returns
        // another text, so programs that fail run just once.
        if (*program.Error == 0) EXPECT_EQ(RunScript(WithPauses(program.Text)).Log, program.Log);
    }
}

TEST(Script, StopsAnEndlessLoopInEachRun)
{
    SScriptCompilationLog log;
    const auto script = CompileScript("declare Integer N; while (True) { N = N + 1; log(N); }", {}, &log);
    ASSERT_TRUE(script);
    CScriptExecutionContext context(*script, nullptr);
    for (u32 i = 0; i < 2; ++i) {
        context.Execute(0);
        // Column 44 is the semicolon just behind N + 1. The last number in the log is 333332, so
        // the script is stopped in pass 333333, after the addition but before its log. The second
        // run must end at the same number, so Reset has to give N its default again.
        EXPECT_EQ(ToUtf8(context.GetErrorText()), "[1, 44] " TOO_MUCH);
        EXPECT_TRUE(context.TakeLog().ends_with(u"333331\n333332\n"));
        context.Reset();
    }
}

TEST(Script, StopsWhenItNeedsTooManyResources)
{
    // A chain of 900 additions, each with the one before it as its left operand. Column 6 lies
    // just behind the first 1, the innermost value, so the script stops before it adds anything.
    CFastString sum = "log(1";
    for (u32 i = 0; i < 900; ++i) sum += "+1";
    // T doubles in each pass, and so does the length of A, because foreach goes over the elements
    // that A had when that loop began: 1, 2, 4, 8 and so on.
    const struct {
        CFastString Text;
        const char* Error;
    } cases[] = {
        { "declare T = \"x\"; while (True) T = T ^ T;", "[1, 40] " TOO_MUCH },
        { "declare A = [1]; while (True) { foreach (V, A) { A.add(V); } }", "[1, 57] " TOO_MUCH },
        { sum + ");", "[1, 6] " TOO_MUCH },
    };
    for (const auto& [text, error] : cases) {
        SCOPED_TRACE(text);
        EXPECT_EQ(RunScript(text).Error, error);
    }
    // The counter is shared, so this also needs scripts from elsewhere to be gone.
    EXPECT_EQ(SScriptMemoryCounter::s_Used, 0u);
}

TEST(Script, FindsKeysThatEndInZeroBitsAsFastAsOthers)
{
    constexpr u32 kCount = 16000;
    CScriptTypes types;
    // Returns the total work that FindKey counts while it looks up each key once. The keys must
    // differ, or an earlier index could be found.
    const auto steps = [&](EScriptType kind, auto key) {
        SScriptSlot array = DefaultScriptValue(*types.Array(types.Get(EScriptType::Integer), types.Get(kind)));
        auto& keys = static_cast<SScriptArray&>(*array.Payload);
        for (u32 i = 0; i < kCount; ++i) keys.Add({ .Word = i }, key(i));
        u64 work = 0;
        for (u32 i = 0; i < kCount; ++i) EXPECT_EQ(keys.FindKey(key(i), &work), i);
        SetPayload(array, nullptr);
        return work;
    };
    // The bound means fewer than four units of work per lookup on average; comparing the keys one
    // by one would take about 8000 comparisons.
    EXPECT_LT(steps(EScriptType::Integer, [](u32 i) { return SScriptSlot{ .Word = i }; }), 4 * kCount);
    // 16000 is less than 2^14, so the shift by 18 loses no bits and the keys stay distinct, while
    // their lowest 18 bits are zero.
    EXPECT_LT(steps(EScriptType::Integer, [](u32 i) { return SScriptSlot{ .Word = i << 18 }; }), 4 * kCount);
    // Whole numbers up to 15999 need at most 14 significant bits, so at least the lowest 10 of a
    // float's 23 fraction bits are zero.
    EXPECT_LT(steps(EScriptType::Real, [](u32 i) { return SScriptSlot{ .Real = float(i) }; }), 4 * kCount);
}

// A single statement can be as long as the whole script, so a long one counts as more work than a short one. This
// script first does most of the work that it is allowed, so that the loop with the long statement soon exceeds the
// limit.
TEST(Script, CountsLongStatementsAsMoreWork)
{
    CFastString text = "declare T = \"0123456789\"; declare S = T; declare B = True;"
                       "for (I, 1, 22) { T = T ^ T; if (I == 19) S = T; } for (I, 1, 3) { B = S == S; }"
                       "log(1); for (I, 1, 1000) { declare A = [0";
    for (u32 i = 0; i < 1000; ++i) text += ", 1";
    const SScriptResult result = RunScript(text + "]; } log(2);");
    // The 1 shows that the work before the last loop stayed within the limit, the absent 2 that
    // the loop did not get through.
    EXPECT_EQ(result.Log, "1\n");
    EXPECT_TRUE(result.Error.ends_with(TOO_MUCH));
}

// The type of each variable contains the type of the one before it. So types can nest deeper than the text does.
TEST(Script, RefusesTypesThatNestTooDeeply)
{
    for (const char* array : { "declare A%d = [A%d];", "declare A%d = [A%d => A%d];" }) {
        SCOPED_TRACE(array);
        CFastString text = "declare A0 = [1];";
        for (u32 i = 1; i < 2100; ++i) text += Format(array, i, i - 1, i - 1);
        EXPECT_TRUE(RunScript(text).Error.find("memory exhausted") != CFastString::npos);
    }
}

TEST(Script, FailsWhileOtherScriptsUseAllMemory)
{
    SScriptCompilationLog log;
    const auto script = CompileScript("declare A = [1]; log(A);", {}, &log);
    ASSERT_TRUE(script);
    // With the limit at what is already in use, nothing more can be reserved. ASSERT_TRUE has to
    // stand before this line, because it would leave the test without restoring the limit.
    const u64 limit = std::exchange(SScriptMemoryCounter::s_Limit, SScriptMemoryCounter::s_Used);
    CScriptExecutionContext context(*script, nullptr);
    context.Execute(0);
    EXPECT_EQ(context.GetState(), EScriptExecState::Error);
    EXPECT_FALSE(CompileScript("log(\"a\");", {}, &log));
    SScriptMemoryCounter::s_Limit = limit;
    context.Reset();
    context.Execute(0);
    EXPECT_EQ(context.TakeLog(), u"[1]\n");
}

TEST(Script, FailedCompilationReleasesItsMemory)
{
    const u64 limit = SScriptMemoryCounter::s_Limit, used = SScriptMemoryCounter::s_Used;
    bool isCompiled = false;
    // Each pass leaves 16 bytes more than the last, so that compilation fails at later and later
    // points until it succeeds.
    for (u32 room = 0; !isCompiled && room < 4096; room += 16) {
        SScriptMemoryCounter::s_Limit = used + room;
        SScriptCompilationLog log;
        // The script that CompileScript returns is destroyed at the end of this statement, so the
        // counter must be back at its old value after a success too.
        isCompiled =
            CompileScript("#Const C [\"a\" => [\"b\"], \"c\" => [\"d\"]]\nmain() { log(C); }", {}, &log) != nullptr;
        EXPECT_EQ(SScriptMemoryCounter::s_Used, used) << room;
    }
    SScriptMemoryCounter::s_Limit = limit;
    EXPECT_TRUE(isCompiled);
}

// Each call of F lies three levels deeper than the call before it.
TEST(Script, NestsCallsUpToTheLimit)
{
    const auto run = [](const char* calls) {
        return RunScript(
            CFastString("Integer F(Integer N) {\n\tif (N == 0) return 0;\n\treturn F(N - 1);\n}\nmain() { ") + calls +
            " }");
    };
    // F(264) makes 265 nested calls, and F(265) one more. The second log shows that the levels are
    // given back when the calls return.
    EXPECT_EQ(run("log(F(264)); log(F(264));").Log, "0\n0\n");
    // The tab counts as one column, so column 7 is just behind the N of the comparison.
    EXPECT_EQ(run("log(F(265));").Error, "[2, 7] " TOO_MUCH);
    EXPECT_EQ(RunScript("Void F() { F(); } main() { F(); }").Error,
              RunScript("Void F() { F(); } Void G() { F(); } main() { F(); }").Error);
}

TEST(Script, SleepAndWaitLastForTheGivenTime)
{
    SScriptCompilationLog log;
    const auto script = CompileScript("sleep(1000); log(1); wait(False, 500); log(2); sleep(-1000); log(3);", {}, &log);
    ASSERT_TRUE(script);
    CScriptExecutionContext context(*script, nullptr);
    // The sleep starts with the first run at 5000 and ends at 6000. There the script logs 1 and
    // begins to wait until 6500. A negative sleep adds no time but still ends the run, which is
    // why 3 comes with a second run at 6500.
    const std::pair<u32, const char16_t*> runs[] = { { 5000, u"" }, { 5999, u"" },    { 6000, u"1\n" },
                                                     { 6499, u"" }, { 6500, u"2\n" }, { 6500, u"3\n" } };
    for (const auto& [now, text] : runs) {
        context.Execute(now);
        EXPECT_EQ(context.TakeLog(), text) << now;
    }
    EXPECT_EQ(context.GetState(), EScriptExecState::Ended);
}

// A script is stopped after too much processor time, even if little of what the program does for it counts as work.
TEST(Script, StopsAfterTooMuchProcessorTime)
{
    struct CSlow : CScriptLibraryFunction {
        CSlow() : CScriptLibraryFunction("Slow") {}
        const SScriptType* GetSignature(CScriptTypes& types, std::vector<const SScriptType*>*) const override
        {
            return types.Get(EScriptType::Void);
        }
        void Invoke(CScriptExecutionContext&, std::span<const SScriptSlot>, SScriptSlot&) const override
        {
            // Uses up 10 ms of this thread's processor time instead of waiting, so time given to
            // other threads does not count.
            for (const u64 end = GetThreadProcessorNs() + 10'000'000; GetThreadProcessorNs() < end;) {
            }
        }
    };
    CScriptLibraryDefined library{ "Lib", {} };
    library.Functions.push_back(std::make_unique<CSlow>());
    SScriptCompilationParams params{ .EngineLibraries = { "Lib" } };
    params.FindLibrary = [&](std::string_view) { return &library; };
    // The limit is now 100 ms, while 50 calls take 500 ms. With a yield after each call, a run
    // takes about 10 ms and the script gets to its end.
    const s64 most = std::exchange(CScriptExecutionContext::s_MaxTime, 100'000'000);
    const auto run = [&](const char* body) {
        return RunScript(CFastString("#Include \"Lib\" as L\nmain() { for (I, 1, 50) { L::Slow(); ") + body +
                             " } log(1); }",
                         nullptr, params);
    };
    EXPECT_TRUE(run("").Error.ends_with(TOO_MUCH));
    EXPECT_EQ(run("yield;").Log, "1\n") << "a little in each frame is what it may do";
    CScriptExecutionContext::s_MaxTime = most;
}
