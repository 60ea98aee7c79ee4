#pragma once

#include "core/text/text.h"

#include <algorithm>
#include <bit>

enum class EInputValueKind : u32 { Button, Axis, Pov, RelativeAxis, Integer, Internal };

// Something that can have a value: a key, an axis, an action of the game. Code that reads events tells inputs apart by
// their addresses.
struct SInputDesc {
    EInputValueKind Kind = EInputValueKind::Button;
    CFastString Name = {};
    s32 DeviceIndex = -1, ObjectIndex = 0;
};

struct SInputValue {
    const SInputDesc* Input = nullptr;
    u32 Value = 0; // for axes and hats the bits of a float, otherwise a number

    float BitsAsReal() const { return std::bit_cast<float>(Value); }
};
inline SInputValue RealInput(const SInputDesc* input, float value) { return { input, std::bit_cast<u32>(value) }; }

constexpr float kHatCentred = -1; // the value of a hat at rest; other values are degrees, clockwise from the top

// Convert a value to the 24 bits that an event store keeps, and back.
u32 PackInputValue(EInputValueKind kind, u32 value);
u32 UnpackInputValue(EInputValueKind kind, u32 bits);

// The engine's own inputs. Their order must not change, because the bindings for typing count on it: keys that follow
// each other in kKeyNames mostly get inputs that follow each other here.
inline constexpr std::string_view kInputNames[] = {
    "Internal",
    "_TextChar",
    "_MouseX",
    "_MouseY",
    "_MouseZ",
    "_MouseButLeft",
    "_MouseButRight",
    "_MouseButMiddle",
    "_MouseDoubleClick",
    "_MenuPov",
    "_MenuXAxis",
    "_MenuYAxis",
    // keys of the keyboard
    "_1",
    "_2",
    "_3",
    "_4",
    "_5",
    "_6",
    "_7",
    "_8",
    "_9",
    "_A",
    "_0",
    "_NumpadAdd",
    "_Apostrophe",
    "_B",
    "_Back",
    "_Backslash",
    "_C",
    "_Capital",
    "_Comma",
    "_D",
    "_Decimal",
    "_Delete",
    "_NumpadDivide",
    "_Down",
    "_E",
    "_End",
    "_Equals",
    "_Escape",
    "_F",
    "_F1",
    "_F2",
    "_F3",
    "_F4",
    "_F5",
    "_F6",
    "_F7",
    "_F8",
    "_F9",
    "_F10",
    "_F11",
    "_F12",
    "_F13",
    "_F14",
    "_F15",
    "_G",
    "_Grave",
    "_H",
    "_Home",
    "_I",
    "_Insert",
    "_J",
    "_K",
    "_L",
    "_LBracket",
    "_LControl",
    "_Left",
    "_LMenu",
    "_LShift",
    "_LWin",
    "_M",
    "_Mail",
    "_MediaSelect",
    "_MediaStop",
    "_Minus",
    "_NumpadMultiply",
    "_N",
    "_Next",
    "_Numpad0",
    "_Numpad1",
    "_Numpad2",
    "_Numpad3",
    "_Numpad4",
    "_Numpad5",
    "_Numpad6",
    "_Numpad7",
    "_Numpad8",
    "_Numpad9",
    "_O",
    "_P",
    "_Pause",
    "_Period",
    "_Prior",
    "_Q",
    "_R",
    "_RBracket",
    "_Return",
    "_Right",
    "_S",
    "_Slash",
    "_Space",
    "_NumpadSubstract",
    "_T",
    "_Tab",
    "_U",
    "_Up",
    "_V",
    "_W",
    "_X",
    "_Y",
    "_Z",
    "_MouseLeft",
    "_MouseRight",
    "_MouseMid",
};

extern SInputDesc g_Inputs[std::size(kInputNames)];

// The name of an input, as in Input("_Up"). A name that does not exist does not compile.
struct SInputName {
    consteval SInputName(const char* name) : IndexInInputs(u32(std::ranges::find(kInputNames, name) - kInputNames))
    {
        if (IndexInInputs == std::size(kInputNames)) throw "no such input";
    }
    u32 IndexInInputs;
};
inline const SInputDesc* Input(SInputName name) { return &g_Inputs[name.IndexInInputs]; }
