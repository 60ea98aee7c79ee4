#pragma once

#include "input/desc.h"

// The second press of a double click comes in place of an ordinary one. This is for those to whom each click is one.
inline SInputValue AsClick(const SInputValue& event)
{
    return event.Input == Input("_MouseDoubleClick") ? SInputValue{ Input("_MouseButLeft"), event.Value } : event;
}
