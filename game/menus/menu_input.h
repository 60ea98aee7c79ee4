#pragma once

#include "core/class_ids.h"

struct SInputValue;

// Gets the input events of one menu, for a scene behind the menu. OnInputBefore gets each event before the menu's frame
// does, and OnInputAfter if the frame has not used it. If a function returns true, nobody else gets the event.
class SGameMenuInputWatcher {
public:
    virtual bool OnInputBefore(const SInputValue& event) = 0;
    virtual bool OnInputAfter(const SInputValue& event) = 0;

    static inline SGameMenuInputWatcher* s_Current = nullptr;
    // Counts how often a page, a dialog, a race or an editor has come up. When the number has grown, the player sees
    // something new. Keys then go there, and the second press of a double click was not meant for it.
    static inline u32 s_ScreensShownSoFar = 0;
    const CGameMenu* WatchedMenu = nullptr;

protected:
    ~SGameMenuInputWatcher() = default;
};
