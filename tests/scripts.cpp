/*
 * Offers scripts an object to work on, and compiles and runs scripts for tests. The results of
 * most methods of CTestScripted follow from their arguments, so a test can tell what a script has
 * passed. ScriptMessages stops after compiling, while RunScript goes on to execute the script.
 * WithPauses only rewrites text, and its result can be given to either of them.
 */
#include "tests/scripts.h"

#include "core/text/format.h"

#include <algorithm>

// The names in a METHOD stand for the returned value and then for the parameters. PartCreate
// returns an EMwParamResult, which gets no name here, so its names begin with the out parameter.
MW_CLASS_TABLE(CTestScripted) = {
    .ClassId = ClassIdOf<CTestScripted>,
    .Factory = MwNew<CTestScripted>,
    .ScriptDeclareFlags = 0x13,
    .MemberTags = kForScripts,
    .Members = {
        ID_FIELD(Id, .Access = kRead),
        FIELD(Speed, .Min = 0, .Max = 100),
        FIELD(Height),
        FIELD(Weight),
        FIELD(IsOpen),
        FIELD(Weather),
        FIELD(Pos),
        FIELD(Cell),
        FIELD(Login),
        FIELD(Title),
        FIELD(Secret, .Tags = kForTools),
        FIELD(Now, .Access = kRead),
        NODE(Next, CTestScripted),
        NODE(Other, CMwNod, .Access = kRead),
        NODE(Parts, CTestScripted, .Access = kRead | kAdd | kRemove),
        NODE(Fixed, CTestScripted, .Access = kRead),
        FIELD(Weights, .Access = kReadWrite | kAdd | kRemove),
        ACTION(Reset),
        ACTION(Save),
        METHOD(PartCreate, "Part", "Name"),
        METHOD(Describe, "IsDone", "Text", "Numbers", "Part"),
        METHOD(Measure, "Length", "Text", "Pos", "IsLong"),
        METHOD(Has, "Result", "Part"),
        METHOD(Joined, "Texts", "Texts", "Numbers"),
        FIELD(Forecast),
        FIELD(Color),
    },
};

EMwParamResult CTestScripted::Save()
{
    MwMethodErrorText = "Disk full";
    return kParamFailed;
}

EMwParamResult CTestScripted::PartCreate(CTestScripted*& part, const CMwId& name)
{
    // Set before the check, so the text is there after a success, too. Only the result tells
    // whether a part was made. On failure, `part` stays as it was.
    MwMethodErrorText = "Too many parts.";
    if (Parts.size() >= 3) return kParamFailed;
    part = Parts.emplace_back(new CTestScripted).Get();
    part->Id = name;
    return kParamDone;
}

// Adds to `text` and `numbers` and keeps what they hold, so that tests see whether a script passes the present values
// of its variables.
bool CTestScripted::Describe(CFastStringInt& text, CFastBuffer<s32>& numbers, CTestScripted*& part) const
{
    text += u"!";
    // The size includes the new mark: "ab" becomes "ab!", and 3 is appended.
    numbers.push_back(s32(text.size()));
    // A part that the caller has passed is kept. A null one becomes Next, which may be null
    // itself.
    if (!part) part = Next.Get();
    return true;
}

s32 CTestScripted::Measure(const CFastStringInt& text, const GmVec3& pos, bool& isLong) const
{
    isLong = text.size() > 3;
    // The cast cuts off the fraction: "four" with a z of 2.9 gives 4 + 2 = 6, and `isLong` is
    // true.
    return s32(text.size()) + s32(pos.z);
}

bool CTestScripted::Has(CTestScripted* part) const
{
    return std::ranges::count(Parts, part, &CMwNodRef<CTestScripted>::Get) != 0;
}

CFastBuffer<CFastStringInt> CTestScripted::Joined(const CFastBuffer<CFastStringInt>& texts,
                                                  const CFastBuffer<s32>& numbers) const
{
    CFastBuffer<CFastStringInt> all = texts;
    for (const s32 number : numbers) all.push_back(WidenLatin1(Format("%d", number)));
    return all;
}

CFastString ScriptMessages(std::string_view text, SScriptCompilationParams params)
{
    SScriptCompilationLog log;
    CompileScript(text, params, &log);
    CFastString lines;
    for (const SScriptCompilationMessage& message : log.Messages)
        lines += Format("%s[%d, %d] %s\n", message.IsError ? "" : "Warning ", message.Line, message.Column,
                        message.Text.c_str());
    return lines;
}

SScriptResult RunScript(std::string_view text, CMwNod* thisObject, SScriptCompilationParams params)
{
    // The class of the object replaces the one in `params`, so that the script is compiled for the
    // object it runs on.
    if (thisObject) params.ContextClassId = thisObject->GetClassId();
    SScriptCompilationLog log;
    const std::unique_ptr<CScript> script = CompileScript(text, params, &log);
    if (!script) return { {}, log.GetText() };
    CScriptExecutionContext context(*script, thisObject);
    // The time goes from 0 to 999. Execute is called in all these frames, even if the script has
    // ended or failed early.
    for (u32 now = 0; now < 1000; ++now) context.Execute(now);
    return { ToUtf8(context.TakeLog()), ToUtf8(context.GetErrorText()) };
}

CFastString WithPauses(std::string_view text)
{
    CFastString out;
    bool isText = false;
    // In a script without a main(), the statements stand at the top level, so this level counts as inside a function.
    s32 depth = text.find("main()") == text.npos;
    for (const char c : text) {
        out += c;
        // Each quotation mark turns this over, so the ';' in "a;b" gets no pause.
        isText ^= c == '"';
        depth += (c == '{') - (c == '}');
        // With a main(), "declare A; main() { A = 1; }" gets a pause after the second ';' alone,
        // because the first stands at depth 0.
        if (c == ';' && !isText && depth != 0) out += " yield;";
    }
    return out;
}
