#pragma once

#include "input/desc.h"
#include "input/keys.h"

// How screens and editors read their events:
// - An event goes first to what is shown on top, and ends at the first reader that uses it. What is hidden gets none.
// - The focus goes where the player has moved it. The pointer takes the focus by moving, not by lying still when
//   something appears below it. A press on what lies below the pointer works all the same.
// - An event may change who reads the events. The new readers get all events after it, also those of the same frame.
// - The second press of a double click is a press, except for the few readers that know double clicks: see
//   AsSingleClick.
// - Code that moves something while a key or button is held goes by the events that have reached it: see CHeldInputs.
//   The port's state is for modifiers and for the end of a drag.
// - A letter key with a modifier is another key: what the key does alone does not happen then. Shift only counts as a
//   modifier where a table says so.

// Turns `_MouseDoubleClick`, the second press of a double click, into an ordinary press, for readers that do not know
// double clicks.
inline SInputValue AsSingleClick(const SInputValue& event)
{
    return event.Input == Input("_MouseDoubleClick") ? SInputValue{ Input("_MouseButLeft"), event.Value } : event;
}

inline bool IsKey(const SInputDesc* input) { return Input("_1") <= input && input <= Input("_Z"); }
inline bool IsOfPointer(const SInputDesc* input)
{
    return Input("_MouseX") <= input && input <= Input("_MouseDoubleClick");
}
