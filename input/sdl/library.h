#pragma once

#include "core/text/text.h"

#include <SDL2/SDL.h>

// clang-format off
#define SDL_FUNCTIONS(X) \
    X(InitSubSystem) X(QuitSubSystem) X(SetHint) X(GetError) X(GetTicks) \
    X(PumpEvents) X(PeepEvents) X(FlushEvents) X(StartTextInput) X(StopTextInput) X(SetTextInputRect) \
    X(GetKeyboardState) X(GetKeyboardFocus) X(GetMouseFocus) X(GetMouseState) X(GetWindowSize) X(GetKeyName) \
    X(GetKeyFromScancode) X(GetScancodeFromKey) X(ShowCursor) X(SetRelativeMouseMode) X(SetWindowKeyboardGrab) \
    X(GetClipboardText) X(SetClipboardText) X(free) \
    X(NumJoysticks) X(JoystickGetDeviceInstanceID) X(JoystickOpen) X(JoystickClose) X(JoystickGetAttached) \
    X(JoystickInstanceID) X(JoystickGetVendor) X(JoystickGetProduct) X(JoystickGetSerial) X(JoystickName) \
    X(JoystickPath) X(JoystickNumAxes) X(JoystickNumButtons) X(JoystickNumHats) X(JoystickGetAxis) \
    X(JoystickGetButton) X(JoystickGetHat) X(JoystickHasRumble) X(JoystickRumble) \
    X(JoystickAttachVirtualEx) X(JoystickDetachVirtual) X(JoystickSetVirtualAxis) X(JoystickSetVirtualButton) \
    X(JoystickUpdate) X(JoystickGetType) X(GameControllerMappingForDeviceIndex) \
    X(PushEvent) X(CreateWindow) X(DestroyWindow)

// The functions of SDL that are used here. They are loaded at run time, so that programs without input run without the
// library and don't pay for it.
struct SSdl {
#define SDL_MEMBER(name) decltype(&SDL_##name) name;
    SDL_FUNCTIONS(SDL_MEMBER)
#undef SDL_MEMBER
};
// clang-format on

// Loads SDL at the first call. Returns null if that fails; `error` then says why.
const SSdl* GetSdl(CFastString* error = nullptr);
