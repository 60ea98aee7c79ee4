/*
 * Runs short scripts on a small tree of test objects and compares what they log, and how they
 * fail, with the expected text. `MakeObject` builds the tree, and most checks stand in one table
 * of script, log and error. The other tests drive a `CScriptExecutionContext` by hand where
 * something must happen between two runs, such as a list that changes or an object that ends.
 * Errors are compared as whole texts with their positions, so a change of wording or of the
 * reported place shows up here.
 */
#include "tests/scripts.h"

#include <gtest/gtest.h>

namespace {

// Makes an object with two parts. `Next` is the second one.
CMwNodRef<CTestScripted> MakeObject()
{
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    for (const char* name : { "Left", "Right" }) {
        nod->Parts.push_back(new CTestScripted);
        nod->Parts.back()->Id.SetName(name);
    }
    // `Next` and Parts[1] are the same object. Cases rely on this when they write through one and
    // read through the other.
    nod->Next = nod->Parts[1];
    // An object of the base class and not a `CTestScripted`. One case casts it and expects the
    // method that receives it to refuse it.
    nod->Other = new CMwNod;
    // Three different values, so that index 3 is the first one out of range and a search has a
    // single right answer.
    nod->Weights = { 1, 2, 3 };
    return nod;
}

} // namespace

TEST(ScriptObjects, MembersAreReadAndWritten)
{
    // A case without an `Error` expects success. In a case with one, the position counts within
    // the script text, and the log must hold just what is given, which is nothing for the cases
    // below.
    const struct {
        const char *Text, *Log, *Error = "";
    } cases[] = {
        { "Speed = 99; Speed += 1; log(Speed); Height = -5; log(Height); Weight = 1.5; log(Weight * 2); log(Now);",
          "100\n-5\n3.0\n12\n" },
        { "IsOpen = True; log(IsOpen); Weather = ::Weather::Rainy; log(Weather); log(Weather == ::Weather::Sunny);",
          "True\nWeather::Rainy\nFalse\n" },
        { "Title = \"é\"; Login = Title ^ \"x\"; log(Login); Pos.Y = 2.; log(Pos); Pos[2] = 1.; log(Pos.Z);"
          "Cell = <1, 2, 3>; log(Cell);",
          "éx\n<0.0, 2.0, 0.0>\n1.0\n<1, 2, 3>\n" },
        { "Next.Height = 3; log(Parts[1].Height); log(Next.Id); declare N <=> Next; N.Height = 4; log(Next.Height);",
          "3\nRight\n4\n" },
        { "log(Parts); log(Next); log(Parts[Next.Id] == Next); log(Parts[Parts[0]] == Next); log(Next.Next);",
          "[(CTestScripted*)Left, (CTestScripted*)Right]\n(CTestScripted*)Right\nTrue\nFalse\n(CTestScripted*)Null\n" },
        { "foreach (I => P in Parts) { P.Height = I + 1; log(P.Id ^ P.Height); }", "Left1\nRight2\n" },
        { "log(Weights.count); Weights.add(5.); Weights[0] = 4.; log(Weights); declare B = Weights.remove(2.); log(B);"
          "log(Weights.keyof(5.)); log(Weights.existskey(3)); Weights.clear(); log(Weights);",
          "3\n[4.0, 2.0, 3.0, 5.0]\nTrue\n2\nFalse\n[]\n" },
        { "Parts.add(Next); log(Parts.count); log(Parts.removekey(Next.Id)); log(Parts.exists(Next));"
          "Parts.clear(); log(Parts.count);",
          "3\nTrue\nTrue\n0\n" },
        { "switchtype (Next as N) { case CTestScripted: { log(N.Id); } } log(Next is CMwNod); log(Null is "
          "CTestScripted);",
          "Right\nTrue\nTrue\n" },
        { "switchtype (Next.Next) { case CTestScripted: { log(1); } default: { log(2); } }", "2\n" },
        { "declare L = [Parts[1], Parts[0]]; log(L.keyof(Next)); log(L.existskey(\"Left\")); log(L[Next].Id);",
          "0\nTrue\nRight\n" },
        { "Speed = 5; Reset(); log(Speed); declare B = False; log(Measure(\"abcd\", <0., 0., 2.>, B)); log(B);"
          "log(Next.Measure(\"\", <0., 0., 0.>, B)); log(B); log(Has(Next)); log(Has(Null)); log(Has(This));"
          "log(Joined([\"a\"], [1, 2]));",
          "0\n6\nTrue\n0\nFalse\nTrue\nFalse\nFalse\n[a, 1, 2]\n" },
        { "declare P <=> PartCreate(Parts[0].Id); P.Height = 5; log(Parts[2].Height); log(P);"
          "declare Q <=> Next.PartCreate(NullId); log(Q == Parts[1].Parts[0]); Q.Height = 6; "
          "log(Next.Parts[0].Height); log(Q); log(Other);",
          "5\n(CTestScripted*)Left\nTrue\n6\n(CTestScripted*)Unassigned\n(CMwNod*)???\n" },
        { "declare Text T; declare Integer[] L; declare CTestScripted P; Describe(T, L, P); log(Describe(T, L, P));"
          "log(T); log(L); log(P);",
          "True\n!!\n[1, 2]\n(CTestScripted*)Right\n" },
        // The script's own function Describe is called in place of the method of that name. Each variable that is
        // declared after the call must get a slot of its own.
        { "Text Describe(Text T, Integer[] L, CTestScripted P) { return T ^ L; }"
          "main() { log(Describe(\"a\", [1], Next)); declare A = \"b\"; declare B = [2]; declare C = \"c\"; declare D "
          "= [3];"
          "log([A, C]); log([B, D]); }",
          "a[1]\n[b, c]\n[[2], [3]]\n" },
        // A variable names an element by its id. If the element is gone, the variable reads as Null, but as a key it
        // still differs from Null and from other elements. The variable works again when the element comes back.
        { "declare L <=> Parts[0]; declare R <=> Parts[1]; declare Integer[CTestScripted] Points; declare Team = [L, "
          "R];"
          "foreach (I => P in Parts) Points[P] = I + 1; Parts.removekey(0); log(R); log(L); log(L == Null); "
          "Parts.removekey(0); log(Points[L] ^ Points[R]); log(Points.existskey(Null)); log(Team.keyof(R));"
          "Parts.add(Next); log(R); log(L); log(Points[Parts[0]]); log(Parts.exists(L));",
          "(CTestScripted*)Right\n(CTestScripted*)Null\nTrue\n12\nFalse\n1\n(CTestScripted*)Right\n"
          "(CTestScripted*)Null\n2\nFalse\n" },
        // An operation that is not possible stops the script.
        { "declare P <=> Next.PartCreate(Next.Id); Next.Parts.clear(); log(P.Height);", "",
          "[1, 66] Invalid access to parameter (Null object or elem not found in array) : Next.Parts[##Right].Height" },
        { "Speed = 200;", "", "[1, 12] Integer out of range for param (NaturalRange) : Speed" },
        { "Next.Speed = -1;", "", "[1, 5] Integer out of range for param (NaturalRange) : Next.Speed" },
        { "log(Next.Next.Speed);", "",
          "[1, 9] Invalid access to parameter (Null object or elem not found in array) : Next.Next.Speed" },
        { "log(Weights[3]);", "",
          "[1, 14] Invalid access to parameter (Null object or elem not found in array) : Weights[3]" },
        { "declare CTestScripted N; N.Height = 1;", "", "[1, 27] Can not acces to member of Null value." },
        { "declare CTestScripted N; log(N.Height);", "", "[1, 31] Can not acces to member of Null value." },
        { "Save();", "", "[1, 5] The procedure Save failed to complete : \n\tDisk full" },
        { "declare N <=> Next; N = PartCreate(NullId); N = PartCreate(NullId);", "",
          "[1, 66] The procedure PartCreate failed to complete : \n\tToo many parts." },
        { "log(Has(cast(CTestScripted, Other)));", "",
          "[1, 34] The procedure Has failed to complete : \n\tParameter is not a CTestScripted." },
        { "declare L <=> Parts[0]; Parts.removekey(0); L.Reset();", "",
          "[1, 46] Invalid access to parameter (Null object or elem not found in array) : Parts[##Left].Reset" },
        { "declare CTestScripted N; N.Reset();", "", "[1, 27] Can not acces to member of Null value." },
        { "foreach (W, Weights) { Weights.add(W); }", "",
          "[1, 37] The array used in a foreach loop has changed during the loop. Do not remove or add elems inside "
          "foreach loops!" },
    };
    for (const auto& [text, log, error] : cases) {
        SCOPED_TRACE(text);
        // Each case gets a new object, so what one script changes cannot reach the next.
        const CMwNodRef<CTestScripted> nod = MakeObject();
        const SScriptResult result = RunScript(text, nod.Get());
        EXPECT_EQ(result.Log, log);
        EXPECT_EQ(result.Error, error);
        // Scripts that fail must not have written anything: a value out of range, for instance,
        // has to be refused before the member is set. The test reads `Next` as well, so a failing
        // case has to leave that object in place.
        if (*error != 0) {
            EXPECT_EQ(nod->Speed + nod->Next->Speed, 0u);
            EXPECT_EQ(nod->Height, 0);
        } else
            EXPECT_EQ(RunScript(WithPauses(text), MakeObject().Get()).Log, log);
    }
}

// While a loop pauses, other code may change the list that the loop goes through. Only a change by the loop itself is
// an error.
TEST(ScriptObjects, ListsMayChangeWhileALoopPauses)
{
    // Pauses twice in each pass: once in the loop itself, and once in a function called from it.
    // The second pause needs the stored length to be updated in the frame of the caller and not
    // only in the newest one.
    const char* const text = "Void Rest() { yield; } main() { foreach (I => W in Weights) { yield; Rest(); log(I); } }";
    SScriptCompilationLog log;
    const auto script = CompileScript(text, { .ContextClassId = ClassIdOf<CTestScripted> }, &log);
    ASSERT_TRUE(script) << log.GetText();
    // The list starts with 3 elements and then shrinks to 1 or grows to 5, which covers both
    // directions.
    for (const size_t count : { 1u, 5u }) {
        const CMwNodRef<CTestScripted> nod = MakeObject();
        nod->Weights.resize(3);
        CScriptExecutionContext context(*script, nod.Get());
        // The longest case pauses 10 times, twice for each of 5 elements. The limit of 100 is
        // there only so that a script that never ends fails the test and does not hang it.
        for (u32 run = 0; run < 100 && !context.IsOver(); ++run) {
            // Run 0 stops at the pause in the loop and run 1 at the one in `Rest`, so the list
            // changes while the called function waits.
            if (run == 2) nod->Weights.resize(count);
            context.Execute(run);
        }
        EXPECT_EQ(context.GetState(), EScriptExecState::Ended) << ToUtf8(context.GetErrorText());
        // The loop follows the new length. With 1 element it ends after index 0, and with 5 it
        // also visits the elements that were added.
        EXPECT_EQ(ToUtf8(context.TakeLog()), count == 1 ? "0\n" : "0\n1\n2\n3\n4\n");
    }
}

TEST(ScriptObjects, TheObjectMayEndBeforeTheScript)
{
    SScriptCompilationLog log;
    const auto script = CompileScript("yield; Speed = 1;", { .ContextClassId = ClassIdOf<CTestScripted> }, &log);
    ASSERT_TRUE(script);
    CMwNodRef<CTestScripted> nod = MakeObject();
    CScriptExecutionContext context(*script, nod.Get());
    // Runs up to the `yield`, so the assignment is still to come when the object goes.
    context.Execute(0);
    // Drops the reference that the test holds. The context must not keep the object alive, and has
    // to notice that it is gone.
    nod = {};
    context.Execute(1);
    // The write ends in an ordinary script error that names the member, the same one as for a lost
    // element.
    EXPECT_EQ(ToUtf8(context.GetErrorText()),
              "[1, 17] Invalid access to parameter (Null object or elem not found in array) : Speed");
}

TEST(ScriptObjects, NamesKeepTheirAccents)
{
    const CMwNodRef<CTestScripted> nod = MakeObject();
    // Both letters É and é take two bytes in UTF-8, so a name that is widened byte by byte would
    // come out wrong.
    nod->Next->Id.SetName("Été");
    // Covers two ways to the name: the id read as a member, and the id as part of the text of an
    // object.
    EXPECT_EQ(RunScript("log(Next.Id); log(Next);", nod.Get()).Log, "Été\n(CTestScripted*)Été\n");
}
