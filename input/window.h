#pragma once

#include "platform/types.h"

#include <span>

// The window that the input belongs to.
class CInputWindow {
public:
    virtual ~CInputWindow() = default;

    virtual bool HasFocus() const = 0;
    virtual bool IsPointerInside() const = 0;
    virtual std::span<const u8>
    GetKeyStatesByScanCode() const = 0;     // for each scan code: 1 while the key is held, otherwise 0
    virtual u32 GetHeldButtons() const = 0; // a bit for each mouse button: left 1, middle 2, right 4
    struct SSize {
        s32 Width, Height;
    };
    virtual SSize GetSize() const = 0;

    virtual void ShowCursor(bool show) = 0;
    virtual void CaptureMouse(bool capture) = 0; // the mouse then moves without bounds, and has no pointer
    virtual void GrabKeyboard(bool grab) = 0;    // the window then also gets the desktop's own keys
};
