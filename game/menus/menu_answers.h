#pragma once

#include "core/commands/routine.h"
#include "game/menus/ctn_menus.h"

// Closes a dialog of the menus at the end of a scope, if the dialog is still open.
class CShownMenuDialog {
public:
    CShownMenuDialog(CGameCtnMenus& menus, CGameCtnMenus::CAnswer answer) : m_Menus(&menus), m_Answer(std::move(answer))
    {
    }
    CShownMenuDialog(const CShownMenuDialog&) = delete;
    ~CShownMenuDialog() { m_Menus->CloseDialog(m_Answer); }

    u32 GetAnswer() const { return *m_Answer; }

private:
    const CMwNodRef<CGameCtnMenus> m_Menus;
    const CGameCtnMenus::CAnswer m_Answer;
};

constexpr u32 kWaitForever = 0xFFFFFFFF;
// Waits for the player's answer, closes the dialog, and returns the answer, or kNoAnswer if the time is over first.
//   const u32 code = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
CMwRoutineOf<u32> WaitForAnswer(CMwNodRef<CGameCtnMenus> menus, CGameCtnMenus::CAnswer answer,
                                u32 timeLimitMs = kWaitForever);
