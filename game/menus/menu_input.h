#pragma once

#include "core/class_ids.h"

struct SInputValue;

// Gets the events of one menu before and after its frames: a scene behind them. True: nobody else gets the event.
class SGameMenuInput {
public:
    virtual bool OnInputBefore(const SInputValue& event) = 0;
    virtual bool OnInputAfter(const SInputValue& event) = 0;

    static inline SGameMenuInput* s_Current = nullptr;
    static inline u32 s_ShownFrameCount = 0; // by all menus: another number means that there is something new to see
    const CGameMenu* WatchedMenu = nullptr;

protected:
    ~SGameMenuInput() = default;
};
