#pragma once

#include "input/device.h"
#include "input/engine.h"
#include "input/held_inputs.h"

// What the user of a camera does at this moment. `HoldsForCamera` and `GetAxis` count only keys and buttons whose
// presses have reached the camera. `IsDown` is for modifiers, and counts a held key even if other code got its press.
// Without an input port, there is no mouse, and no modifier is down.
struct SCameraUser {
    bool HoldsForCamera(const SInputDesc* action) const { return HeldForCamera && HeldForCamera->Has(action); }
    bool IsDown(const SInputDesc* action) const { return action && Port && Port->GetInputState(action).Value != 0; }
    float GetAxis(const SInputDesc* plus, const SInputDesc* minus) const
    {
        return float(int(HoldsForCamera(plus)) - int(HoldsForCamera(minus)));
    }

    const CHeldInputs* const HeldForCamera = nullptr;
    const CInputPort* const Port = CInputEngine::GetPort();
    const CInputDeviceMouse* const Mouse = Port ? Port->Mouse : nullptr;
};

// Returns 1 if the wheel was turned towards the user, which widens the view or moves the camera away, and -1 for the
// other way.
inline float GetWheelTurnToUser(const SInputValue& event)
{
    return event.BitsAsReal() < -0.1f ? 1 : event.BitsAsReal() > 0.1f ? -1 : 0;
}
