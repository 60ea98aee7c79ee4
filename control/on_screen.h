#pragma once

class CControlBase;

// Whether any part of the control lies on the screen. Also true if this cannot be told: for controls without a box,
// such as hidden ones, and for those outside of overlays, which may be seen from anywhere.
bool IsOnScreen(CControlBase& control);
