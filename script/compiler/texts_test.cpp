/*
 * Compiles and runs small scripts whose included and extended texts come from a map in memory, and
 * compares logs, errors and messages with exact strings. With turns such a map into compilation
 * parameters, which go to RunScript, ScriptMessages or an engine's GetScriptDependencies. Each
 * test builds its own texts, so none depends on another.
 */
#include "script/engine.h"
#include "system/fid.h"
#include "tests/scripts.h"

#include "core/text/format.h"

#include <gtest/gtest.h>

namespace {

using CTexts = std::map<CFastString, CFastString>;

SScriptCompilationParams With(const CTexts& texts)
{
    SScriptCompilationParams params;
    // Holds a copy of the map, so the parameters can outlive the texts passed in. An unknown name
    // gives false, which the tests use for texts that are not found.
    params.FindText = [texts](const CFastStringInt& name, SScriptSource* source) {
        const auto found = texts.find(ToUtf8(name));
        if (found == texts.end()) return false;
        source->Text = found->second;
        return true;
    };
    return params;
}

} // namespace

TEST(ScriptTexts, IncludeFunctionsAndGlobalsOfOthers)
{
    // Count keeps N in a global that starts at 0 and grows by Step, so Next gives 2, then 4. Half
    // is reached both directly and through Count.
    const CTexts texts = {
        { "Lib.Script.txt", "Integer Half(Integer N) {\n\treturn 1 / N;\n}" },
        { "Count", "#Const Step 2\n#Include \"Half\"\ndeclare Integer N;\nInteger Next() { N += Step; return N; }" },
        { "Half", "Integer Half(Integer N) { return N / 2; }" },
        { "Twice", "#Include \"Count\"\nInteger Twice() { Next(); return Next(); }" },
    };
    // Where the script shares Integer N with Count, F sets it to 5, and both Next and log(N) give
    // 7. A Text N is another variable: Next counts from 0 to 2, and N keeps its own value.
    const struct {
        // An error in an included text names that text, then the place of the call in the script.
        // Cases that leave Error out expect none.
        const char *Text, *Log, *Error = "";
    } cases[] = {
        { "#Include \"Lib.Script.txt\" as Lib\n\nmain() { log(Lib::Half(0)); }", "",
          "[Lib.Script.txt : 2, 14][Called from : 3, 25] Division by zero" },
        { "#Include \"Count\"\n#Include \"Half\" as H\nmain() { log(Next()); log(Next()); log(H::Half(9)); }",
          "2\n4\n4\n" },
        { "#Include \"Twice\"\nmain() { log(Twice()); }", "4\n" },
        // A script and those that it includes share the global variables that have the same name and type.
        { "#Include \"Count\" as C\ndeclare Integer N; Void F() { N = 5; } main() { F(); log(C::Next()); log(N); }",
          "7\n7\n" },
        { "#Include \"Count\"\ndeclare Text N; Void F() { N = \"a\"; } main() { F(); log(Next()); log(N); }",
          "2\na\n" },
        { "#BeginSection \"S\"\nInteger F() {\r\n\treturn 3;\n}\n#EndSection\n#Include \"S\" as S\nmain() { "
          "log(S::F()); }",
          "3\n" },
    };
    for (const auto& [text, log, error] : cases) {
        SCOPED_TRACE(text);
        const SScriptResult result = RunScript(text, nullptr, With(texts));
        EXPECT_EQ(result.Log, log);
        EXPECT_EQ(result.Error, error);
    }
}

TEST(ScriptTexts, ExtendOthersThroughLabels)
{
    // Base has the main and inserts label A in two ways; Middle adds a second block to A.
    const CTexts texts = {
        { "Base", "#Const C 1\n***A***\n***\nlog(1);\n***\nmain() {\n+++A+++\nlog(C);\n---A---\n}" },
        { "Middle", "#Extends \"Base\"\n***A***\n***\nlog(2);\n***" },
        { "Careless", "main() { 1 + 2; }" },
        { "Loop", "#Extends \"Loop\"" },
    };
    // The block runs from within Base's main, yet the error gives its line in the script, without
    // a file name.
    EXPECT_EQ(RunScript("#Extends \"Middle\"\n***A***\n***\nlog(1 / 0);\n***", nullptr, With(texts)).Error,
              "[4, 10] Division by zero");
    // The line +++A+++ runs both blocks and logs 1 and 2, log(C) gives 1, and ---A--- runs just
    // the last block, which logs 2.
    EXPECT_EQ(RunScript("#Extends \"Middle\"", nullptr, With(texts)).Log, "1\n2\n1\n2\n");
    // Careless shows the order of messages: its main is compiled, with a warning, before the
    // script's main is refused.
    const std::pair<const char*, const char*> wrong[] = {
        { "#Extends \"Base\"\nmain() { log(1); }",
          "[2, 17] Having a main() function is forbidden in scripts using Extends.\n" },
        { "#Extends \"Careless\"\nmain() { log(1); }",
          "Warning [1, 11] This value will be discarded\n"
          "[2, 17] Having a main() function is forbidden in scripts using Extends.\n" },
        { "#Extends \"None\"", "[1, 16] Failed to find #Extends file\n" },
        { "#Extends \"Loop\"", "[1, 16] Recursive #Extends directives : \"Loop\" has already been extended\n" },
        { "#Extends \"Base\"\n#Extends \"Base\"\n#Extends \"Base\"",
          "[2, 16] A script file can only have one #Extends directive\n" },
    };
    for (const auto& [text, messages] : wrong) EXPECT_EQ(ScriptMessages(text, With(texts)), messages);
}

TEST(ScriptTexts, WrongDirectivesGiveMessages)
{
    CTexts texts = { { "Main", "log(1);" },
                     { "Careless", "Void F() { 1 + 2; }" },
                     { "Setting", "#Setting S 1" },
                     { "Self", "#Include \"Self\"" },
                     { "F", "Void F() { }" } };
    // Text i includes text i + 1 twice, so includes double at every step, up to 2^30 for the
    // missing text 30. No name is open twice and the chain is shorter than the depth limit, so the
    // count of includes has to end it.
    for (u32 i = 0; i < 30; ++i) {
        const CFastString next = Format("#Include \"%d\"\n", i + 1);
        texts[Format("%d", i)] = next + next;
    }
    // Copied before params gets its context class, so strict has none.
    SScriptCompilationParams params = With(texts), strict = params;
    params.ContextClassId = ClassIdOf<CTestScripted>;
    strict.RequireContextRequired = true;
    // A message on a directive gives the column just past its end: #Const A 2 has ten characters,
    // hence 11. An include that is found but refused gives two messages, the reason and then the
    // general one.
    const struct {
        const char *Text, *Messages;
    } cases[] = {
        { "#Const A 1\n#Const A 2", "[2, 11] A #Const named A already exists.\n" },
        { "#Const A [1, 2.]", "[1, 17] Every value of a literal-array has to be of same type\n" },
        { "#Const A [1 => 1, 2. => 1]", "[1, 27] Every key of a literal-array has to be of same type\n" },
        { "#Const A [1]\nA.add(1); declare A = 1;",
          "[2, 2] This array cannot be modified.\nWarning [2, 25] Overriding A, which is a #Const.\n" },
        { "#Const A 1\nA = 2;", "[2, 7] Trying to set a read-only value\n" },
        { "#Setting S 1 as \"s\"\n#Const S 1\n#Setting S 1", "[2, 11] A #Setting named S already exists.\n"
                                                             "[3, 13] A #Setting named S already exists.\n" },
        { "#Setting S <1., 2.>", "[1, 20] Invalid type of #Setting.\n" },
        { "#Setting S 1\nS = 2;", "[2, 7] Trying to set a read-only value\n" },
        { "#Include \"None\"", "[1, 16] Include \"None\" was not found, or failed to compile.\n" },
        { "#Include \"Main\"", "[1, 16] Include \"Main\" should not have a Main\n"
                               "[1, 16] Include \"Main\" was not found, or failed to compile.\n" },
        { "#Include \"Setting\"", "[1, 19] Include \"Setting\" should not have Directives except #Include or #Const\n"
                                  "[1, 19] Include \"Setting\" was not found, or failed to compile.\n" },
        { "#Include \"Careless\"", "" }, // the warnings of an included script are only for its author
        { "#Include \"F\" as L\n#Include \"F\" as L\n",
          "Warning [2, 18] Namespace L already exists : namespaces merged.\n" },
        { "#RequireContext CTestScripted\n#RequireContext CMwNod",
          "[2, 23] Multiple execution contexts required. You can only require one.\n" },
        { "#RequireContext CMwNod:1",
          "[1, 25] The version number 1 is no supported. Check your game for upgrades, or adapt the scrpit.\n" },
        { "#RequireContext CMwCmd", "[1, 23] This script requires an execution context of type CMwCmd\n" },
        { "#RequireContext CTestScripted\ndeclare Speed = 1;",
          "Warning [2, 19] Overriding Speed, which is a system variable or function.\n" },
    };
    for (const auto& [text, messages] : cases) {
        SCOPED_TRACE(text);
        EXPECT_EQ(ScriptMessages(text, params), messages);
    }
    EXPECT_EQ(ScriptMessages("log(1);", strict),
              "[1, 8] You must add a \"#RequireContext \" directive at the begining of your script.\n");
    // Just an end and some message are expected, since the full output depends on the include
    // limits.
    for (const char* endless : { "#Include \"Self\"", "#Include \"0\"" })
        EXPECT_NE(ScriptMessages(endless, params), "");
}

TEST(ScriptTexts, DependenciesListIncludedAndExtendedScripts)
{
    CSystemFid file(u"Mode.Script.txt");
    SScriptCompilationParams params = With({ { "Base", "#Include \"B\"\nmain() { log(None); }" },
                                             { "A", "#Include \"B\"\n#Include \"A\"\n#Include \"None\"" },
                                             { "B", "#Const C 1" },
                                             { "HasMain", "log(1);" } });
    // The capture copies the former FindText before the assignment replaces it. Giving a file to A
    // alone shows that the file reaches the list.
    params.FindText = [&file, find = params.FindText](const CFastStringInt& name, SScriptSource* source) {
        if (name == u"A") source->File = &file;
        return find(name, source);
    };
    // Allows MathLib, which the engine's constructor registers. As a built-in library, it is
    // missing from the list below.
    params.EngineLibraries = { "MathLib" };
    const auto list = [&](std::string_view text, CSystemFid* of) {
        CFastString lines;
        for (const SScriptDependency& one : CScriptEngine().GetScriptDependencies(text, of, params))
            lines += Format("%d %s%s\n", one.Depth, ToUtf8(one.FileName).c_str(), one.File ? " in a file" : "");
        return lines;
    };
    // Base comes before the includes, though its directive stands last, because the chain is read
    // first. HasMain is refused, and A can include neither itself nor None, so these add no
    // entries. B has one entry for each of its three includes.
    EXPECT_EQ(list("#Include \"MathLib\"\n#Include \"A\" as A\n#Include \"HasMain\"\n#Include \"B\"\n#Extends \"Base\"",
                   &file),
              "0 Mode.Script.txt in a file\n0 Base\n1 B\n1 A in a file\n2 B\n1 B\n");
    // A text that does not parse lists just itself, under the name Main if it has no file.
    EXPECT_EQ(list("#Include \"B\"\n main(", nullptr), "0 Main\n");
}
