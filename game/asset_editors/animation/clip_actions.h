#pragma once

#include "game/asset_editors/animation/editor_anim_clip.h"

// An action of the clip editor. The user runs it with a key or a click, unless its modifier is kNever.
struct CGameEditorAnimClip::SAction {
    enum EModifier { kAny, kControl, kShift, kNoShift, kCapital, kNever };

    const char *Name, *KeysInHelp; // the texts that the help shows
    void (CGameEditorAnimClip::*Run)();
    SInputName Input;
    EModifier Modifier;
};
