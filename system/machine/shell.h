#pragma once

#include "core/text/text.h"

// What the user's desktop does for the program. True when it was asked, or has done it where the answer waits.

bool ShellOpenUrl(std::string_view url); // http and https; the first is meant where none is given
bool ShellOpenFile(std::u16string_view path);
bool ShellShowInExplorer(std::u16string_view path);
bool ShellExecuteProgram(std::u16string_view program, std::span<const CFastStringInt> arguments, bool wait,
                         std::u16string_view folder = {});

// Between the parts of this program, and with others while a window gives the desktop's.
const CFastStringInt& GetClipboardText();
void SetClipboardText(std::u16string_view text); // an empty text changes nothing
struct SSystemClipboard {
    CFastStringInt (*Get)() = nullptr;
    void (*Set)(std::u16string_view text) = nullptr;
};
void SetSystemClipboard(const SSystemClipboard& clipboard);
