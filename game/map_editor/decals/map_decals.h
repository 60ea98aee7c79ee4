#pragma once

#include "platform/types.h"

class CGameCtnBlock;
class CGameCtnEditorCommon;
struct SGameCtnIdentifier;

// The decals that the environment offers, as the map editor's inventory shows them. The brush takes what is selected
// there: a picture, or several decals that were saved together. If no picture is selected, it takes the first one of
// the open directory.
void ShowDecalsInInventory(CGameCtnEditorCommon& editor);
void ApplyCurrentDecal(CGameCtnEditorCommon& editor);

// Saving the brush's group of decals as a file, with the picture that the user has taken for it.
void AskSaveMacroDecals(CGameCtnEditorCommon& editor);
void SaveMacroDecals(CGameCtnEditorCommon& editor); // saves under the name that the user has typed
void CancelSavingMacroDecals(CGameCtnEditorCommon& editor);

// Which of a block's objects is shown, and which set of decals lies on that object. Type is an index into the
// environment's DecalsTypesId. A Density of 0 is the lowest. Set is an index among the object's sets of this type and
// density; if there is no such set, the object is bare.
struct SBlockDecals {
    u32 MobilVariantIndex, DecalsTypeIndex, Density, Set;
};
void SetBlockDecals(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const SBlockDecals& decals);
