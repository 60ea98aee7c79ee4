#pragma once

#include "platform/types.h"

class CGameCtnBlock;
class CGameCtnEditorCommon;
struct SGameCtnIdentifier;

// The decals that the environment offers, as the map editor's inventory shows them. Its brush takes what is selected
// there: a picture, all of the open directory, or several decals that were saved together.
void ShowDecalPages(CGameCtnEditorCommon& editor);
void ApplyCurrentDecal(CGameCtnEditorCommon& editor);

// Decals that the user has picked together become a file, with the picture that he has taken of them.
void AskSaveMacroDecals(CGameCtnEditorCommon& editor);
void SaveMacroDecals(CGameCtnEditorCommon& editor); // under the name that he has typed
void CancelMacroDecals(CGameCtnEditorCommon& editor);

// Blocks have objects to choose from, and each of these sets of decals that fit it: by their places, as a user sees
// them. Without a set the object is bare.
struct SBlockDecals {
    u32 Object, Type, Density, Set;
};
void SetBlockDecals(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const SBlockDecals& decals);
