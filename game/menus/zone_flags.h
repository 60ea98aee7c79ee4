#pragma once

#include "core/text/text.h"

class CControlContainer;

// Shows the flags of the zones on the path, the smallest zone first, in the labels of the frame. Without a path the
// frame is hidden. Flags that are still loading are shown by a later call.
void ShowZoneFlags(CControlContainer* frame, std::u16string_view zonePath);
