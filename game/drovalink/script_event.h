#pragma once

#include "core/nod.h"
#include "core/text/text.h"

enum class EDrovalinkEvent : u32 { KeyPress, MouseClick, MouseOver, MouseOut, EntrySubmit };
template <>
inline constexpr SMwEnum EnumOf<EDrovalinkEvent> = {
    "Type", { "KeyPress", "MouseClick", "MouseOver", "MouseOut", "EntrySubmit" }
};

// Something that has happened on a page since its script last ran. The event keeps its element, even if that was
// unloaded meanwhile.
class CGameDrovalinkScriptEvent : public CMwNod {
    MW_CLASS(CGameDrovalinkScriptEvent, CMwNod)

    CGameDrovalinkScriptEvent(EDrovalinkEvent type, CGameDrovalinkControl* element, u32 key);

    EDrovalinkEvent Type;

private:
    CFastStringInt GetCharPressed() const;
    CFastString GetControlId() const;

    const CMwNodRef<CGameDrovalinkControl> m_Element;
    const u32 m_Key;
};
