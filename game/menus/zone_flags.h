#pragma once

#include "core/text/text.h"

class CControlContainer;

// Shows the flags of the zones in a path such as "World|Europe|France", the smallest zone first, in the labels of the
// frame. Hides the frame if the path is empty. Leaves out flags that have not loaded yet: a later call shows them.
void ShowZoneFlags(CControlContainer* frame, std::u16string_view zonePath);
