#pragma once

#include "core/commands/routine.h"
#include "game/menus/ctn_menus.h"

// Takes a dialog of the menus down with it, unless that is closed already.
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

// For routines: what the player answers, 0 when the time was over first. The dialog is closed then.
//   const u32 code = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
constexpr u32 kWaitForever = 0xFFFFFFFF;
CMwRoutineOf<u32> WaitForAnswer(CMwNodRef<CGameCtnMenus> menus, CGameCtnMenus::CAnswer answer,
                                u32 timeLimitMs = kWaitForever);
