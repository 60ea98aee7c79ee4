#pragma once

class CControlBase;

// Whether any part of it lies on the screen. What stands in space may be seen from anywhere.
bool IsOnScreen(CControlBase& control);
