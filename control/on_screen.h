#pragma once

class CControlBase;

// Returns false if the control lies off the screen. Returns true if this cannot be told: for controls without a box,
// such as hidden ones, and for those outside of overlays, which may be seen from anywhere.
bool CanBeOnScreen(CControlBase& control);
