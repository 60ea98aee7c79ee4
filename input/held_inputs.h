#pragma once

#include "input/desc.h"

#include <vector>

class SInputActionMap;

// Whether it is held at this moment, whoever it was meant for: for modifiers, and for the end of a drag. Where there is
// no port, nobody can tell, and each drag ends by its own event.
bool IsInputHeld(const SInputDesc* input);
bool IsInputReleased(const SInputDesc* input);

// The keys and buttons that are held by presses which have reached its owner: only these may move anything for as long
// as they last. A key that writes into a text field above him is none. All are let go when the inputs change hands.
class CHeldInputs {
public:
    void OnInputEvent(const SInputValue& event);
    void Update(); // each frame: what was let go elsewhere is held no more
    void Release() { m_Inputs.clear(); }
    bool Has(const SInputDesc* input) const;

private:
    std::vector<const SInputDesc*> m_Inputs;
    const SInputActionMap* m_ActionMap = nullptr; // that was in force
};
