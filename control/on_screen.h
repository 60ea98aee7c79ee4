#pragma once

class CControlBase;

// Whether any part of the control lies on the screen. True for controls outside of overlays: they may be seen from
// anywhere.
bool IsOnScreen(CControlBase& control);
