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
    // Counts how often any menu has shown one of its frames. The number tells whether a new page has come up between
    // the two presses of a double click.
    static inline u32 s_PagesShownSoFar = 0;
    const CGameMenu* WatchedMenu = nullptr;

protected:
    ~SGameMenuInputWatcher() = default;
};
