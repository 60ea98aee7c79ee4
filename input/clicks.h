#pragma once

#include "input/desc.h"
#include "input/keys.h"

// How every screen and editor reads its events:
// - What is shown on top gets an event first, and who uses it ends its way. What is hidden gets nothing.
// - The focus goes where a hand has moved it. The pointer takes it by moving, not by lying still when something appears
//   there; a press works all the same.
// - An event may bring others to listen: what follows it is theirs, however long the frame lasts.
// - A quick second press is a press, but for those few to whom a double click means something else: AsClick.
// - Who moves something while a key or button is held knows that by the events which have reached him: CHeldInputs. The
//   port's state is for modifiers and the end of a drag.
// - A key with a modifier is another key: what the key does alone does not happen then. Shift counts where a table says
//   so.

// The second press of a double click comes in place of an ordinary one. This is for those to whom each click is one.
inline SInputValue AsClick(const SInputValue& event)
{
    return event.Input == Input("_MouseDoubleClick") ? SInputValue{ Input("_MouseButLeft"), event.Value } : event;
}

inline bool IsKey(const SInputDesc* input) { return Input("_1") <= input && input <= Input("_Z"); }
inline bool IsOfPointer(const SInputDesc* input)
{
    return Input("_MouseX") <= input && input <= Input("_MouseDoubleClick");
}
