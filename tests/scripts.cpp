#include "tests/scripts.h"

#include "core/text/format.h"

MW_CLASS_TABLE(CTestScripted) = {
    .ClassId = ClassIdOf<CTestScripted>,
    .Factory = MwNew<CTestScripted>,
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
        NODE(Parts, CTestScripted, .Access = kRead | kAdd | kRemove),
        NODE(Fixed, CTestScripted, .Access = kRead),
        FIELD(Weights, .Access = kReadWrite | kAdd | kRemove),
        FIELD(Forecast),
        FIELD(Color),
    },
};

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
    if (thisObject) params.ContextClassId = thisObject->GetClassId();
    SScriptCompilationLog log;
    const std::unique_ptr<CScript> script = CompileScript(text, params, &log);
    if (!script) return { {}, log.GetText() };
    CScriptExecutionContext context(*script, thisObject);
    for (u32 now = 0; now < 1000; ++now) context.Execute(now);
    return { ToUtf8(context.TakeLog()), ToUtf8(context.GetErrorText()) };
}

CFastString WithPauses(std::string_view text)
{
    CFastString out;
    bool isText = false;
    for (const char c : text) {
        out += c;
        isText ^= c == '"';
        if (c == ';' && !isText) out += " yield;";
    }
    return out;
}
