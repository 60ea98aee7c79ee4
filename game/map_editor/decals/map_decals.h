#pragma once

#include "platform/types.h"

class CGameCtnBlock;
class CGameCtnEditorCommon;
struct SGameCtnIdentifier;

// The decals that the environment offers, as the map editor's inventory shows them. The brush takes what is selected
// there: a picture, or several decals that were saved together. If no picture is selected, it takes the first one of
// the open directory.
void ShowDecalPages(CGameCtnEditorCommon& editor);
void ApplyCurrentDecal(CGameCtnEditorCommon& editor);

// Saving decals that the user has picked together as a file, with the picture that the user has taken of them.
void AskSaveMacroDecals(CGameCtnEditorCommon& editor);
void SaveMacroDecals(CGameCtnEditorCommon& editor); // under the name that the user has typed
void CancelSavingMacroDecals(CGameCtnEditorCommon& editor);

// A block has objects to choose from, and each object has sets of decals that fit it. All are given by their indices in
// the lists that the user sees. Without a set the object is bare.
struct SBlockDecals {
    u32 Object, Type, Density, Set;
};
void SetBlockDecals(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const SBlockDecals& decals);
