#pragma once

#include "input/sdl/library.h"
#include "input/window.h"

#include <array>

// A window that has the focus unless a test takes it away. On a machine without a screen, no real window has it.
class CTestWindow : public CInputWindow {
public:
    bool HasFocus() const override { return IsFocused; }
    bool IsPointerInside() const override { return true; }
    std::span<const u8> GetKeyStatesByScanCode() const override { return Keys; }
    u32 GetHeldButtons() const override { return 0; }
    SSize GetSize() const override { return { 800, 600 }; }
    void ShowCursor(bool) override {}
    void CaptureMouse(bool) override {}
    void GrabKeyboard(bool grab) override { IsKeyboardGrabbed = grab; }

    bool IsFocused = true, IsKeyboardGrabbed = false;
    std::array<u8, SDL_NUM_SCANCODES> Keys = {};
};
