/*
 * Attaches a virtual joystick to SDL and opens it, lets tests move its axes and buttons, and
 * detaches it at the end.
 */
#pragma once

#include "input/sdl/library.h"

// A game controller that SDL pretends to have, for as long as it lives.
struct SPad {
    explicit SPad(SDL_JoystickType type = SDL_JOYSTICK_TYPE_GAMECONTROLLER)
    {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        GetSdl()->InitSubSystem(SDL_INIT_JOYSTICK);
        SDL_VirtualJoystickDesc pad = {
            .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION, .type = Uint16(type), .naxes = 6, .nbuttons = 10
        };
        pad.name = "Pad";
        Joystick = GetSdl()->JoystickOpen(GetSdl()->JoystickAttachVirtualEx(&pad));
    }
    SPad(const SPad&) = delete;
    ~SPad()
    {
        // The id has to be read before closing, which makes the pointer invalid. Detaching takes a
        // device index instead of this id, so the loop searches for it.
        const SDL_JoystickID id = GetSdl()->JoystickInstanceID(Joystick);
        GetSdl()->JoystickClose(Joystick);
        for (int i = GetSdl()->NumJoysticks(); i-- > 0;)
            if (GetSdl()->JoystickGetDeviceInstanceID(i) == id) GetSdl()->JoystickDetachVirtual(i);
        GetSdl()->QuitSubSystem(SDL_INIT_JOYSTICK);
    }
    void SetAxis(int axis, float value) const
    {
        // Expects -1 to 1, which becomes -32767 to 32767; 0.5 gives 16383.
        GetSdl()->JoystickSetVirtualAxis(Joystick, axis, Sint16(value * 32767));
    }
    void SetButton(int button, bool isPressed) const
    {
        GetSdl()->JoystickSetVirtualButton(Joystick, button, isPressed);
    }

    SDL_Joystick* Joystick = nullptr;
};
