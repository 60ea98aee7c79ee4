#pragma once

#include "input/desc.h"

#include <vector>

class SInputActionMap;

// IsInputHeld and IsInputNotHeld tell whether a key or button is held at this moment, no matter who got its events.
// They are for modifiers, and for the end of a drag. Without a port, both functions return false, so that a drag ends
// only by its own event.
bool IsInputHeld(const SInputDesc* input);
bool IsInputNotHeld(const SInputDesc* input);

// The keys and buttons whose presses have reached the owner of this object. Only these may move something while they
// are held: a key that types into a text field above the owner is not among them. The list becomes empty when the port
// gets another action map.
class CHeldInputs {
public:
    void OnInputEvent(const SInputValue& event);
    // must be called in each frame: removes inputs that were released while other code got the events
    void ForgetReleased();
    void ForgetAll() { m_Inputs.clear(); }
    bool Has(const SInputDesc* input) const;

private:
    std::vector<const SInputDesc*> m_Inputs;
    const SInputActionMap* m_LastSeenActionMap = nullptr; // the action map of the port at the last update
};
