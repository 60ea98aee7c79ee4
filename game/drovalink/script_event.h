#pragma once

#include "core/nod.h"
#include "core/text/text.h"

enum class EDrovalinkEvent : u32 { KeyPress, MouseClick, MouseOver, MouseOut, EntrySubmit };
template <>
inline constexpr SMwEnum EnumOf<EDrovalinkEvent> = {
    "Type", { "KeyPress", "MouseClick", "MouseOver", "MouseOut", "EntrySubmit" }
};

// What has happened on a page since its script ran last. It keeps its element, also when that was unloaded.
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
