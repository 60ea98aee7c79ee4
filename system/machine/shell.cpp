/*
 * Starts other programs without a command shell, and keeps the clipboard text. The functions that
 * open something build an argument list and pass it to Start, which either returns at once or
 * polls until the program ends. The clipboard is a static text that is refreshed from the
 * registered desktop functions, if there are any, and otherwise serves alone.
 */
#include "system/machine/shell.h"

#include "platform/files.h"
#include "platform/process.h"
#include "system/async_io.h"
#include "system/paths.h"

static CFastStringInt s_Clipboard;
static SSystemClipboard s_SystemClipboard;

static bool Start(const std::vector<std::string>& arguments, bool wait, const std::string& folder = {})
{
    // Programs that were started without `wait`. Each call asks for the exit codes of those that have ended, because
    // the operating system keeps a code until somebody asks for it.
    static std::vector<s32> s_Left;
    std::erase_if(s_Left, [](s32 program) { return TakeProgramExitCode(program).has_value(); });
    const s32 program = StartHostProgram(arguments, folder);
    // Remembered so that a later call can collect the exit code. A program that is waited for is
    // collected in the loop below instead.
    if (!wait && program) s_Left.push_back(program);
    if (!wait || !program) return program != 0;
    for (;;) {
        if (const std::optional<int> code = TakeProgramExitCode(program)) return *code == 0;
        SleepAlertable(5);
    }
}

bool ShellOpenUrl(std::string_view url)
{
    CFastString whole(url);
    if (whole.find(':') == whole.npos) whole.insert(0, "http://");
    const CFastString schemeWithSlashes = UrlSplit(whole).SchemeWithSlashes;
    // The scheme is checked first, because xdg-open would also open local files and other schemes.
    return (schemeWithSlashes == "http://" || schemeWithSlashes == "https://") && Start({ "xdg-open", whole }, false);
}

bool ShellOpenFile(std::u16string_view path) { return Start({ "xdg-open", HostPath(path) }, false); }
bool ShellShowInExplorer(std::u16string_view path) { return ShellOpenFile(PathGetFolder(path)); }

bool ShellExecuteProgram(std::u16string_view program, std::span<const CFastStringInt> arguments, bool wait,
                         std::u16string_view folder)
{
    std::vector<std::string> texts = { HostPath(program) };
    // Each argument stays one element of the list, so spaces and semicolons in it have no special
    // meaning.
    for (const CFastStringInt& argument : arguments) texts.push_back(ToUtf8(argument));
    return Start(texts, wait, HostPath(folder));
}

void SetSystemClipboard(const SSystemClipboard& clipboard) { s_SystemClipboard = clipboard; }

const CFastStringInt& GetClipboardText()
{
    // The result refers to the static text, so a later call can change what the caller sees.
    if (s_SystemClipboard.Get) s_Clipboard = FilterText(s_SystemClipboard.Get());
    return s_Clipboard;
}

void SetClipboardText(std::u16string_view text)
{
    if (text.empty()) return;
    s_Clipboard = FilterText(text);
    if (s_SystemClipboard.Set) s_SystemClipboard.Set(s_Clipboard);
}
