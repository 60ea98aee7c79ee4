#pragma once

#include "core/text/text.h"

// Starts other programs, or lets the user's desktop open something. These functions return true if the program was
// started or, with `wait`, if it has ended with success.

bool ShellOpenUrl(std::string_view url); // opens only http and https; an address without a colon counts as http
bool ShellOpenFile(std::u16string_view path);
bool ShellShowInExplorer(std::u16string_view path);
bool ShellExecuteProgram(std::u16string_view program, std::span<const CFastStringInt> arguments, bool wait,
                         std::u16string_view folder = {});

// The clipboard of this program. While a window has an input port, this is the clipboard of the desktop, because the
// port calls SetSystemClipboard.
const CFastStringInt& GetClipboardText();
void SetClipboardText(std::u16string_view text); // an empty text changes nothing
struct SSystemClipboard {
    CFastStringInt (*Get)() = nullptr;
    void (*Set)(std::u16string_view text) = nullptr;
};
void SetSystemClipboard(const SSystemClipboard& clipboard);
