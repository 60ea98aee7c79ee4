#pragma once

#include "game/asset_editors/animation/editor_anim_clip.h"

// An action of the clip editor that the user runs with a key or a click.
struct CGameEditorAnimClip::SAction {
    enum EModifier { kAny, kControl, kShift, kNoShift, kCapital, kNever };

    const char *Name, *Condition; // as the help shows them
    void (CGameEditorAnimClip::*Run)();
    SInputName Input;
    EModifier Modifier;
};
