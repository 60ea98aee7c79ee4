/*
 * Answers the input code's queries by asking SDL anew at each call, so no state here can go stale.
 * Focus is judged by comparing SDL's focused window with this one, while keys, buttons, cursor and
 * relative mode belong to SDL as a whole.
 */
#pragma once

#include "input/sdl/library.h"
#include "input/window.h"

// A window that the application has made with SDL.
class CInputWindowSdl : public CInputWindow {
public:
    CInputWindowSdl(const SSdl& sdl, SDL_Window* window) : m_Sdl(sdl), m_Window(window) {}

    bool HasFocus() const override { return m_Sdl.GetKeyboardFocus() == m_Window; }
    bool IsPointerInside() const override { return m_Sdl.GetMouseFocus() == m_Window; }
    std::span<const u8> GetKeyStatesByScanCode() const override
    {
        int count = 0;
        const u8* const keys = m_Sdl.GetKeyboardState(&count);
        // The span views SDL's own live array, so it changes as SDL handles events.
        return { keys, size_t(count) };
    }
    u32 GetHeldButtons() const override { return m_Sdl.GetMouseState(nullptr, nullptr); }
    SSize GetSize() const override
    {
        SSize size = {};
        m_Sdl.GetWindowSize(m_Window, &size.Width, &size.Height);
        return size;
    }
    void ShowCursor(bool show) override { m_Sdl.ShowCursor(show); }
    void CaptureMouse(bool capture) override { m_Sdl.SetRelativeMouseMode(SDL_bool(capture)); }
    void GrabKeyboard(bool grab) override { m_Sdl.SetWindowKeyboardGrab(m_Window, SDL_bool(grab)); }

private:
    // Neither is owned, so both must outlive this object.
    const SSdl& m_Sdl;
    SDL_Window* const m_Window;
};
