#pragma once

#include "input/device.h"
#include "input/engine.h"
#include "input/held_inputs.h"

// What the user of a camera does at this moment. Without an input port he does nothing. What moves the camera are the
// keys and buttons that were pressed for it; modifiers are down whoever got them.
struct SCameraUser {
    bool Holds(const SInputDesc* action) const { return Held && Held->Has(action); }
    bool IsDown(const SInputDesc* action) const { return action && Port && Port->GetInputState(action).Value != 0; }
    float GetAxis(const SInputDesc* plus, const SInputDesc* minus) const
    {
        return float(int(Holds(plus)) - int(Holds(minus)));
    }

    const CHeldInputs* const Held = nullptr;
    const CInputPort* const Port = CInputEngine::GetPort();
    const CInputDeviceMouse* const Mouse = Port ? Port->Mouse : nullptr;
};

// A notch of the wheel: it widens the view or leads away when it is turned towards the user.
inline float GetWheelVote(const SInputValue& event)
{
    return event.AsReal() < -0.1f ? 1 : event.AsReal() > 0.1f ? -1 : 0;
}
