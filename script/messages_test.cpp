/*
 * Checks the exact text of the messages that scripts give when they are parsed and compiled, with
 * their lines and columns. Small scripts stand in tables next to the expected messages;
 * ScriptMessages turns a script into its messages as one string, which has to match completely.
 * The first table relies on the default compilation parameters, while the second test hands over
 * its own, because the same text can be judged differently under them. The last two tests build
 * oversized scripts to pin down the limits, and mix line breaks to pin down positions. A change of
 * wording, order, position or limit therefore makes a row fail.
 */
#include "core/text/format.h"
#include "tests/scripts.h"

#include <gtest/gtest.h>

namespace {

// Messages of parser and compiler, each with a short text that gives it. Most of those about directives, such as
// #Include, are in script/compiler/texts_test.cpp.
constexpr struct {
    // Messages has one line per message, each ended by a line break; warnings start with
    // "Warning", and an empty string means that no message is expected. The column is mostly one
    // past the end of the text concerned: in "log(X);" the X is in column 5 and the message says
    // 6. For an addition, this is the end of the left operand, so "log(1 + True);" also gives 6,
    // although True ends in column 12.
    const char *Text, *Messages;
} kTexts[] = {
    { "A = \"a\\q\";",
      "[1, 8] Incorrect escape sequence in string\n[1, 8] syntax error, unexpected TAVOK_LEX_ERROR\n" },
    { "log(1) log(2);", "[1, 11] syntax error, unexpected DROVASCRIPT_LOG, expecting DROVASCRIPT_SEMICOLON\n" },
    { "A = @;", "[1, 6] Unrecognized character '@'\n[1, 6] syntax error, unexpected TAVOK_LEX_ERROR\n" },
    { "A = \"a",
      "[1, 7] Unfinished string (a '\"' is probably missing)\n[1, 7] syntax error, unexpected TAVOK_LEX_ERROR\n" },
    { "/* a", "[1, 5] Unfinished comment (a '*/' is probably missing)\n[1, 5] syntax error, unexpected "
              "TAVOK_LEX_ERROR, expecting $end\n" },
    { "A = \"\"\"a", "[1, 9] Unfinished multilined string (a '\"\"\"' is probably missing)\n[1, 9] syntax error, "
                     "unexpected TAVOK_LEX_ERROR\n" },
    { "#BeginSection \"A\" x", "[1, 20] Unfinished section (a '#EndSection' is probably missing)\n[1, 20] syntax "
                               "error, unexpected TAVOK_LEX_ERROR, expecting $end\n" },
    { "log((1 + 2;", "[1, 12] syntax error, unexpected DROVASCRIPT_SEMICOLON\n[1, 12] EScriptError_Parse_ParF\n" },
    { "#Const V <1, 2>",
      "[1, 12] syntax error, unexpected DROVASCRIPT_NATURAL, expecting DROVASCRIPT_FLOAT or DROVASCRIPT_MINUS\n" },
    { "main() { if (True) { log(1);",
      "[1, 29] syntax error, unexpected $end\n[1, 29] Missing closing brace DROVASCRIPT_BRACKET_CURLY_CL\n" },
    { "log(<1, 2>);", "[1, 7] The first component of a Vec2 must be a Real number \n[1, 10] The second component of a "
                      "Vec2 must be a Real number\n" },
    { "log(<1, 2., 3>);", "[1, 7] Incorrect vector component types. Must be Real or Integer.\n" },
    { "log([1, 2.5]);", "[1, 13] Every value of an array has to be of same type\n" },
    { "log([1 => 1, 2. => 1]);", "[1, 22] Every key of an array has to be of same type\n" },
    { "log(CTestScripted::Weather::Snowy);", "[1, 34] Unknown enum CTestScripted::Weather::Snowy\n" },
    { "declare X = Void;", "[1, 17] Void is not a valid variable type.\n" },
    { "declare X = CTestScripted::Weather;", "[1, 36] You can not create an Enum from a type.\n" },
    { "declare CTestScripted::Snow X;", "[1, 28] Enum type unknown\n" },
    { "log(X);", "[1, 6] The member or variable X does not exist.\n" },
    { "log(Secret);", "[1, 11] The member or variable Secret does not exist.\n" },
    { "log(Next.Secret);", "[1, 16] The member or variable Secret does not exist.\n" },
    { "log(Null.A);", "[1, 9] The class Null has no members.\n" },
    { "log(Title.A);", "[1, 10] The dot operator '.' must be applied to a class or a vector\n" },
    { "log(Pos.W);", "[1, 8] Vectors only have .X .Y and .Z members\n" },
    { "log(Pos[1.]);", "[1, 11] The index between square brackets '[]' is not valid : Vectors require Integer\n" },
    { "declare A = [1]; log(A[1.]);",
      "[1, 26] The index between square brackets '[]' is not valid : Lists require Integer or Idents or Class\n" },
    { "declare A = [\"a\" => 1]; log(A[1]);", "[1, 32] The index between square brackets '[]' is not valid\n" },
    { "log(Parts[1.]);",
      "[1, 13] The index between square brackets '[]' is not valid : ParamArrays require Integer or Ident or Class\n" },
    { "log(1[0]);", "[1, 7] syntax error, unexpected DROVASCRIPT_BRACKET_SQUARE_OP\n" },
    { "log(\"a\"[0]);", "[1, 9] syntax error, unexpected DROVASCRIPT_BRACKET_SQUARE_OP\n" },
    { "log(Login[0]);", "[1, 10] Square brackets '[]' must apply to an array or a vector\n" },
    { "log(1 + True);", "[1, 6] Addition of incompatible types\n" },
    { "log(1 - True);", "[1, 6] Substraction of incompatible types\n" },
    { "log(\"a\" * 2);", "[1, 8] Multiplication of incompatible types\n" },
    { "log(<1., 2.> / 2.);", "[1, 15] Division of incompatible types\n" },
    { "log(7. % 2);", "[1, 7] Types are not compatible with modulo\n" },
    { "log(-True);", "[1, 10] Type is not compatible with negation (unary minus)\n" },
    { "log(!1);", "[1, 7] Boolean operation requires a boolean.\n" },
    { "log(True && 1);", "[1, 14] Boolean operation requires a boolean.\n" },
    { "log(1 < True);", "[1, 6] Comparison '<' of incompatible types\n" },
    { "log(1 <= True);", "[1, 6] Comparison '<=' of incompatible types\n" },
    { "log(1 > True);", "[1, 6] Comparison '>' of incompatible types\n" },
    { "log(1 >= True);", "[1, 6] Comparison '>=' of incompatible types\n" },
    { "log(1 == True);", "[1, 6] Comparison '==' of incompatible types\n" },
    { "log(1 != True);", "[1, 6] Comparison '!=' of incompatible types\n" },
    { "log(cast(CTestScripted, 1));", "[1, 26] Cannot convert something that's not a class\n" },
    { "log(cast(CTestScripted, Next));",
      "Warning [1, 30] Useless conversion (source & destination types are the same)\n" },
    { "log(cast(CMwNod, Next));", "Warning [1, 23] Useless conversion (destination type is parent of source type)\n" },
    { "log(cast(CMwCmd, Next));", "[1, 23] Unable to convert (the 2 classes are too different)\n" },
    { "log(1 is CTestScripted);", "[1, 6] The 'is' operator only applies to classes\n" },
    { "log(F(1));", "[1, 6] Function F not found\n" },
    { "log(L::F(1));", "[1, 6] Namespace L was not found \n" },
    { "log(Title.F(1));", "[1, 10] F is not a valid method call.\n" },
    { "Now = 3;", "[1, 9] Trying to set a read-only value\n" },
    { "Speed = 1.;", "[1, 12] Trying to set a value with an incompatible type\n" },
    { "declare X = Next; X = Next;",
      "Warning [1, 18] The declared value is a class. You should use \"<=>\" instead of \"=\"\nWarning [1, 28] You can "
      "not set class variables. Did you mean to use \"<=>\" instead ?\n" },
    { "declare X <=> Next; X <=> 1;", "[1, 29] Trying to set a value with an incompatible class type\n" },
    { "Next <=> Next;",
      "[1, 15] Dynamic equivalence only applies to a local class variable. Did you mean to use \"=\" instead ?\n" },
    { "Speed <=> 1;", "[1, 13] Dynamic equivalence only applies to objects. Did you mean to use \"=\" instead ?\n" },
    { "Now <=> 1;", "[1, 11] Trying to set a read-only value\n" },
    { "1 = 2;", "[1, 2] Assigned expression has to be an LValue.\n" },
    { "for (I, 1, 2) { I = 3; }", "[1, 23] Trying to set a read-only value\n" },
    { "1 + 2;", "Warning [1, 2] This value will be discarded\n" },
    { "\"a\";", "[1, 5] Instruction invalide\n" },
    { "[1].sortkey();", "[1, 12] syntax error, unexpected DROVASCRIPT_DOT_SORTKEY\n" },
    { "exec(\"a\");", "[1, 11] Command not allowed\n" },
    { "assert(1);", "Warning [1, 9] Asserted value must be Boolean\n" },
    { "declare Integer X = 1.;", "[1, 24] Initial value is incompatible with the type of the declaration.\n" },
    { "declare X;", "[1, 11] Declaration must specify either a type or an initial value.\n" },
    { "declare X = Parts;", "[1, 19] ParamArrays can not be put in variables.\n" },
    { "declare X for 1 = 1;", "[1, 21] Declare requires an object\n" },
    { "declare X for Null = 1;", "[1, 24] Null object does not support attribute declaration.\n" },
    { "declare X for Other = 1;", "[1, 25] This object does not support attribute declaration.\n" },
    { "declare persistent X = 1;", "[1, 26] You can not use special modes for local declarations.\n" },
    { "declare X <=> 1;",
      "[1, 17] The declared value has to be directly affected. You should use \"=\" instead of \"<=>\"\n" },
    { "declare X as Y = 1;", "[1, 20] You can not use an alias for local variables.\n" },
    { "declare X = 1; declare X = 2;", "[1, 30] The variable X has already been declared in the same bloc.\n" },
    { "if (1) { log(1); }", "[1, 19] if statement condition has to be boolean\n" },
    { "while (1) { log(1); }", "[1, 22] while loop condition has to be boolean\n" },
    { "meanwhile (1) { log(1); }", "[1, 26] meanwhile loop condition has to be boolean\n" },
    { "for (I, 1., 2) { log(1); }", "[1, 11] for loop begin has to be integer\n" },
    { "for (I, 1, 2.) { log(1); }", "[1, 14] for loop end has to be integer\n" },
    { "foreach (V, 1) { log(1); }", "[1, 14] foreach loop requires an array\n" },
    { "break;", "[1, 7] break instruction outside any loop structure\n" },
    { "continue;", "[1, 10] continue instruction outside any loop structure\n" },
    { "return 1;", "[1, 10] Invalid return in main() : must return nothing\n" },
    { "switch (1) { case 1.: log(1); }", "[1, 21] switch case value has a different type\n" },
    { "switchtype (1) { case CTestScripted: log(1); }", "[1, 47] switchtype requires a Class object\n" },
    { "sleep(1.);", "[1, 11] sleep duration has to be integer\n" },
    { "wait(1);", "[1, 7] wait condition has to be Boolean\n" },
    { "wait(True, 1.);", "[1, 14] wait timeout has to be Integer\n" },
    { "log(1.count);", "[1, 12] syntax error, unexpected DROVASCRIPT_IDENT\n" },
    { "log(Title.count);", "[1, 10] Can only get the count of an array\n" },
    { "declare A = [1]; A.add(1.);", "[1, 26] This array requires another kind of value.\n" },
    { "declare A = [1 => 1]; A.add(1);", "[1, 30] You can only add values to arrays without keys.\n" },
    { "Title.add(1);", "[1, 6] Can only add elems in an array.\n" },
    { "[1].add(1);", "[1, 8] syntax error, unexpected DROVASCRIPT_DOT_ADD\n" },
    { "Fixed.add(Next);", "[1, 6] You can not add elements to this array.\n" },
    { "Parts.add(1);", "[1, 6] This array requires another kind of value.\n" },
    { "declare A = [1]; declare B = A.remove(1.);", "[1, 41] This array requires another kind of value\n" },
    { "declare B = Title.remove(1.);", "[1, 18] Can only remove an elem in an array\n" },
    { "declare B = Fixed.remove(Next);",
      "[1, 30] This array cannot be modified\n[1, 18] You can not remove elements from this array.\n" },
    { "declare B = Parts.remove(1);", "[1, 18] This array has a different type of values.\n" },
    { "declare A = [1]; declare B = A.removekey(1.);", "[1, 44] This array requires another kind of key\n" },
    { "declare B = Parts.removekey(1.);", "[1, 18] This array has keys of a different type.\n" },
    { "declare B = Weights.removekey(1.);", "[1, 20] This array has Integers as keys\n" },
    { "declare B = Title.removekey(1.);", "[1, 18] Can only remove an elem in an array\n" },
    { "declare A = [1]; log(A.exists(1.));", "[1, 33] This array requires another kind of element.\n" },
    { "log(Parts.exists(1));", "[1, 10] This array has a different type of values.\n" },
    { "log(Title.exists(1));", "[1, 10] \"exists\" must apply to an array.\n" },
    { "declare A = [1]; log(A.existskey(1.));", "[1, 36] This array requires another kind of key\n" },
    { "log(Parts.existskey(1.));",
      "[1, 23] This array requires either an Integer or a Text or an Id or a Class as a key\n" },
    { "log(Weights.existskey(1.));", "[1, 25] This array requires an Integer as a key\n" },
    { "log(Title.existskey(1));", "[1, 10] \"existskey\" must apply to an array.\n" },
    { "declare A = [1]; log(A.keyof(1.));", "[1, 23] Searched value and array type do not match.\n" },
    { "log(Title.keyof(1));", "[1, 10] Can only find in an array\n" },
    { "log(Title.sort());", "[1, 10] Can only sort a script array\n" },
    { "declare A = [<1., 1.>]; log(A.sort());",
      "[1, 30] Can only get sort arrays with Boolean, Integer, Real, or Text values\n" },
    { "Title.clear();", "[1, 6] .clear only applies to arrays\n" },
    { "Fixed.clear();", "[1, 6] This array can not be modified\n" },
    { "***A*** *** +++A+++ *** +++A+++", "[1, 32] syntax error, unexpected $end\n" },
    { "log(Color);", "[1, 10] The parameter Color cannot be handled by scripts (yet).\n" },
    { "log(Forecast[0]);", "[1, 15] Can not access this kind of parameter array.\n" },
    { "foreach (V, Forecast) { log(1); }", "[1, 21] Unable to loop on this kind of param array \n" },
    { "***A*** *** +++A+++ *** main() { +++A+++ }", "[1, 20] Recursive Label 'A' is not allowed\n" },
    { "***A*** *** if (True) { ---A--- } *** main() { +++A+++ }", "[1, 32] Recursive Label 'A' is not allowed\n" },
    // Messages about functions and global variables
    { "Integer F() { log(1); } main() { log(1); }", "[1, 24] The function F must return a value\n" },
    { "Integer F() { return 1.; } main() { log(1); }", "[1, 25] Return is not matching the function type\n" },
    { "Integer F() { return; return 1; }",
      "[1, 22] Invalid return : the function is not of type Void, thus awaiting a returned expression\n" },
    { "Void F(Real A) { log(A); } main() { F(1); }", "[1, 38] Incorrect arguments to call the function F\n" },
    { "Integer F() { if (True) return 1; } main() { log(F()); }", "" },
    { "Reset(1);", "[1, 6] The function Reset takes no arguments\n" },
    { "declare B = Measure(\"\", <1., 1., 1.>, X);", "[1, 40] The member or variable X does not exist.\n"
                                                     "[1, 20] Incorrect arguments to call the function Measure\n" },
    { "declare B = Measure(\"\", <1., 1., 1.>, True);",
      "[1, 20] Some out-arguments used when calling the function Measure are not writable\n" },
    { "log(1); Void F() { log(1); }", "[1, 8] The global section can only contain declarations.\n" },
    { "declare Integer A for This; Void F() { log(1); }", "[1, 28] You can not declare traits as global variables.\n" },
    { "declare Integer A = 1; Void F() { log(1); }",
      "[1, 23] You can not declare global variables with initial values.\n" },
    { "declare Integer A; declare Integer A; Void F() { log(1); }", "[1, 38] Global variable A already declared.\n" },
    { "declare A; Void F() { log(1); }", "[1, 11] Global declaration must specify a type.\n" },
};

} // namespace

// A text without main and functions is taken as the body of main, which is why "return 1;" is told
// that main() must return nothing. As soon as a text has a function, statements outside of it
// belong to the global section, where "log(1);" is an error. A new row that needs both a function
// and statements must put the statements into main() { }.
TEST(ScriptMessages, TellWhatIsWrongAndWhere)
{
    for (const auto& [text, messages] : kTexts) {
        // All rows share one EXPECT_EQ, and the loop goes on after a mismatch, so a failure could
        // not be told apart from others without the script in its report.
        SCOPED_TRACE(text);
        // The order of messages counts too, and it does not follow the columns: in the row that
        // passes X to Measure, the unknown X in column 40 comes before the message about the call
        // itself in column 20. Sorting messages by position would break such rows.
        EXPECT_EQ(ScriptMessages(text), messages);
    }
}

// A permission or a context class changes which check a script reaches. With the default
// parameters, exec("a") already ends with "Command not allowed"; with the mask of mayExec, the
// checks of its parameters are reached instead. Likewise, log(Speed) gives "Unknown variable"
// without a context class, but "The member or variable Speed does not exist" if there is a class
// in which the script cannot find it.
TEST(ScriptMessages, DependOnWhatTheScriptMayDo)
{
    // These objects name at most one field and leave the others at their defaults, so the messages
    // of a row can be traced to that one setting.
    const SScriptCompilationParams noContext, noPauses{ .AllowSuspension = false }, mayExec{ .AccessMask = 0x80 };
    // The deprecated name comes first, its replacement second. Only the declaration of B, which
    // uses CTestScripted, gives a warning; CScripted passes without a message.
    const SScriptClassAlias alias{ "CTestScripted", "CScripted" };
    // Under this mask, Reset, Has and Speed are reported in the same words as names that do not
    // exist at all. A script is not told that a member exists but is out of its reach.
    const SScriptCompilationParams other{ .ContextClassId = ClassIdOf<CTestScripted>, .AccessMask = 0x10000 };
    // Refers to alias by its address, with a count of one, so alias has to be declared earlier and
    // stay alive as long as these parameters are used.
    const SScriptCompilationParams renamed{ .ClassAliases = { &alias, 1 } };
    const struct {
        const char* Text;
        // Bound to one of the objects above, not a copy of it. Those objects have to outlive the
        // table, so do not put a temporary here that ends before the loop.
        const SScriptCompilationParams& Params;
        // Messages that are absent matter as well: the row with exec(1) and launch expects only
        // the complaint about exec, so launch with two texts has to pass under the same mask.
        const char* Messages;
    } cases[] = {
        { "log(Speed);", noContext, "[1, 10] Unknown variable Speed.\n" },
        { "log(::Weather::Sunny);", noContext, "[1, 21] Unknown enum ::Weather::Sunny\n" },
        { "Reset(); This.Has(This); log(Speed);", other,
          "[1, 6] Function Reset not found\n[1, 14] Function Has not found\n[1, 35] The member or variable Speed does "
          "not exist.\n" },
        { "yield;", noPauses, "[1, 7] 'yield'is not allowed in this script.\n" },
        { "sleep(1);", noPauses, "[1, 10] 'sleep' and 'wait' are not allowed in this script.\n" },
        { "wait(True);", noPauses, "[1, 12] 'sleep' and 'wait' are not allowed in this script.\n" },
        { "exec(1); launch(\"a\", \"b\");", mayExec, "[1, 7] The first parameter of 'exec' must be a text\n" },
        { "exec(\"a\", 1);", mayExec, "[1, 12] The second parameter of 'exec' must be a text\n" },
        { "declare CScripted A; declare CTestScripted B;", renamed,
          "Warning [1, 43] This class name is deprecated, please use CScripted instead\n" },
    };
    for (const auto& [text, params, messages] : cases) {
        SCOPED_TRACE(text);
        EXPECT_EQ(ScriptMessages(text, params), messages);
    }
}

// Scripts beyond a limit must end with a message. Several limits are involved: open parentheses
// while parsing, the height of the tree, the length of a single string or section, and the amount
// of text that labels insert. Where a row lies just inside a limit, its neighbour goes just beyond
// it, so that a shifted limit is noticed from either side.
TEST(ScriptMessages, TooLongOrTooNestedScriptsGiveErrors)
{
    // Joins count copies of text; a count of zero gives an empty string. The count is a parameter
    // by value, so counting it down does not affect the caller.
    const auto repeat = [](std::string_view text, u32 count) {
        CFastString all;
        while (count-- != 0) all += text;
        return all;
    };
    // With 9993 levels the parser gets through, which shows in the later message that A does not
    // exist. With 9994, the parentheses fill columns 3 to 9996, the digit is in 9997 and the first
    // closing parenthesis in 9998, so the parser gives up there and reports 9999.
    const auto nested = [&](u32 depth) { return "A=" + repeat("(", depth) + "1" + repeat(")", depth) + ";"; };
    // The longest content that a string may have. One more character fails at that character,
    // before the closing quote is read: after the 5 characters of log(" the 65536th is in column
    // 65541, so the message says 65542. The longer openings of the multiline string (7) and the
    // section (17) move this to 65544 and 65554.
    const CFastString full = repeat("a", 65535);
    CFastString labels;
    for (u32 i = 0; i < 30; ++i) labels += Format("***L%d*** *** +++L%d+++ +++L%d+++ ***\n", i, i + 1, i + 1);
    const CFastString longLabel = "***L***\n***\nlog([1" + repeat(",1", 10'000) + "]);\n***\n";
    // Two rows touch the height of the tree, which is compared with kMaxDepth, 2000. A sum gets
    // one level higher with each addition, so 1900 of them pass and 500'000 do not. For the array
    // type, Integer and 1999 pairs of brackets make 2000 levels; the pairs end in column 15 + 2 *
    // 1999 = 4013, hence the 4014.
    const struct {
        // Owns its characters, unlike the tables above, because these scripts are put together at
        // run time.
        CFastString Text;
        const char* Message;
    } cases[] = {
        { nested(9993), "[1, 2] The member or variable A does not exist.\n" },
        { nested(9994), "[1, 9999] memory exhausted\n" },
        { "A=1" + repeat("+1", 500'000) + ";", "[1, 4] memory exhausted\n" },
        { "log(1" + repeat("+1", 1900) + ");", "" },
        { "declare Integer" + repeat("[]", 500'000) + " A;", "[1, 4014] memory exhausted\n" },
        { "log(\"" + full + "\");", "" },
        { "log(\"" + full + "a\");", "[1, 65542] The string is too long (a '\"' is probably missing)\n"
                                     "[1, 65542] syntax error, unexpected TAVOK_LEX_ERROR\n" },
        { "log(\"\"\"" + full + "a\"\"\");",
          "[1, 65544] The multilined string is too long (a '\"\"\"' is probably missing)\n"
          "[1, 65544] syntax error, unexpected TAVOK_LEX_ERROR\n" },
        { "#BeginSection \"A\"" + full + "a#EndSection",
          "[1, 65554] The section is too long (a '#EndSection' is probably missing)\n"
          "[1, 65554] syntax error, unexpected TAVOK_LEX_ERROR, expecting $end\n" },
        { labels + "main() { +++L0+++ }", "[26, 24] memory exhausted\n" },
        { longLabel + "main() {" + repeat("+++L+++", 1000) + "}", "[5, 1409] memory exhausted\n" },
    };
    for (const auto& [text, message] : cases) {
        // Some of these scripts have a million characters, so only the start goes into the report;
        // it is enough to recognize the row.
        SCOPED_TRACE(text.substr(0, 60));
        EXPECT_EQ(ScriptMessages(text), message);
    }
}

// Line breaks of one or two characters count once; columns count bytes.
TEST(ScriptMessages, ColumnsCountBytesAndLineBreaksCountOnce)
{
    EXPECT_EQ(ScriptMessages("\"\xC3\xA9\"; // a\r\n/* \n\r\n */ \t@"),
              "[4, 7] Unrecognized character '@'\n[4, 7] syntax error, unexpected TAVOK_LEX_ERROR, expecting $end\n");
}
