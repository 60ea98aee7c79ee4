#pragma once

#include "game/asset_editors/animation/editor_anim_clip.h"

// What the keyboard does in the clip editor.
struct CGameEditorAnimClip::SAction {
    enum EModifier { kAny, kControl, kShift, kNoShift, kCapital, kNever };

    const char *Name, *Condition; // as the help shows them
    void (CGameEditorAnimClip::*Run)();
    SInputName Input;
    EModifier Modifier;
};
