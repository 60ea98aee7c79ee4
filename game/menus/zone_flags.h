#pragma once

#include "core/text/text.h"

class CControlContainer;

// The flags of the zones on the path, the smallest first, in the labels of the frame. Without a path the frame hides.
// Flags may still be on their way: the next call shows them.
void ShowZoneFlags(CControlContainer* frame, std::u16string_view zonePath);
