#include "script/compilation.h"

#include "core/text/format.h"

#include <algorithm>

const SScriptCompilationMessage* SScriptCompilationLog::FirstError() const
{
    const auto found = std::ranges::find_if(Messages, &SScriptCompilationMessage::IsError);
    return found == Messages.end() ? nullptr : &*found;
}

// Lists the messages. If there are any, even if only warnings, the last line says that the compilation has failed.
CFastString SScriptCompilationLog::GetText() const
{
    CFastString text;
    for (const SScriptCompilationMessage& message : Messages) {
        text += message.IsError ? "ERROR[" : "WARNING[";
        if (!message.FileName.empty()) text += ToUtf8(message.FileName) + " : ";
        text += Format("%d, %d] ", message.Line, message.Column) + message.Text + "\r\n";
    }
    text += Messages.empty() ? "Script compilation ended successfully.\r\n" : "Script compilation failed.\r\n";
    return text;
}
