#pragma once

#include "platform/types.h"

#include <algorithm>
#include <string_view>

// The keys of a keyboard. Each has the name of the key that lies at its place on an American keyboard. Key assignments
// and replays depend on the numbers of the keys, so the order must not change.
inline constexpr std::string_view kKeyNames[] = {
    "0", "1", "2", "3", "4", "5", "6", "7", "8", "9", "A", "ABNT_C1", "ABNT_C2", "ADD", "APOSTROPHE", "APPS", "AT",
    "AX", "B", "BACK", "BACKSLASH", "C", "CALCULATOR", "CAPITAL", "COLON", "COMMA", "CONVERT", "D", "DECIMAL", "DELETE",
    "DIVIDE", "DOWN", "E", "END", "EQUALS", "ESCAPE", "F", "F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10",
    "F11", "F12", "F13", "F14", "F15", "G", "GRAVE", "H", "HOME", "I", "INSERT", "J", "K", "KANA", "KANJI", "L",
    "LBRACKET", "LCONTROL", "LEFT", "LMENU", "LSHIFT", "LWIN", "M", "MAIL", "MEDIASELEC", "MEDIASTOP", "MINUS",
    "MULTIPLY", "MUTE", "MYCOMPUTER", "N", "NEXT", "NEXTTRACK", "NOCONVERT", "NUMLOCK", "NUMPAD0", "NUMPAD1", "NUMPAD2",
    "NUMPAD3", "NUMPAD4", "NUMPAD5", "NUMPAD6", "NUMPAD7", "NUMPAD8", "NUMPAD9", "NUMPADCOMMA", "NUMPADENTER",
    "NUMPADEQUALS", "O", "OEM_102", "P", "PAUSE", "PERIOD", "PLAYPAUSE", "POWER", "PREVTRACK", "PRIOR", "Q", "R",
    "RBRACKET", "RCONTROL", "RETURN", "RIGHT", "RMENU", "RSHIFT", "RWIN", "S", "SCROLL", "SEMICOLON", "SLASH", "SLEEP",
    "SPACE", "STOP", "SUBTRACT", "SYSRQ", "T", "TAB", "U", "UNDERLINE", "UNLABELED", "UP", "V", "VOLUMEDOWN",
    "VOLUMEUP", "W", "WAKE", "WEBBACK", "WEBFAVORITES", "WEBFORWARD", "WEBHOME", "WEBREFRESH", "WEBSEARCH", "WEBSTOP",
    "X", "Y", "YEN", "Z",
    // the buttons of the mouse
    "XXXMouseLeft", "XXXMouseRight", "XXXMouseMid"
};
inline constexpr u32 kKeyCount = std::size(kKeyNames);
static_assert(kKeyCount == 147);

// The number of a key: SInputKey("UP"). A name that does not exist does not compile.
struct SInputKey {
    consteval SInputKey(const char* name) : Index(u32(std::ranges::find(kKeyNames, name) - kKeyNames))
    {
        if (Index == kKeyCount) throw "no such key";
    }
    constexpr operator u32() const { return Index; }
    u32 Index;
};
