#pragma once

#include "core/nod.h"
#include "game/identifier.h"

class CGameCtnArticle;
class CGameCtnBlock;
class CGameCtnBlockSkin;
class CGameCtnEditorCommon;
struct SEditorHelperDrawContext;

// What the editor does for its users besides building.

// Asks first. Files of the game, and those that are protected, stay: a message says so.
void AskDeleteArticle(CGameCtnEditorCommon& editor, CGameCtnArticle& article);
void DeleteChosenArticle(CGameCtnEditorCommon& editor);

// Changes that nobody has to drive the map again for.
void DressBlock(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const CMwNodRef<CGameCtnBlockSkin>& skin);
void StoreDeck(CGameCtnEditorCommon& editor, const CFastString& name, std::vector<SGameCtnIdentifier> cards);

void UpdateBases(CGameCtnEditorCommon& editor);
void RefreshBases(CGameCtnEditorCommon& editor); // tells what is wrong with them once

// The camera looks at what an icon is to show, without the ground.
void SwitchToIconCamera(CGameCtnEditorCommon& editor);
void SwitchFromIconCamera(CGameCtnEditorCommon& editor);

// For as long as it lives the editor shows nothing of its own, for a picture of the map. It stays in its modes.
class CPictureView {
public:
    explicit CPictureView(CGameCtnEditorCommon& editor);
    ~CPictureView();
    CPictureView(const CPictureView&) = delete;

private:
    std::vector<CMwNodRef<CGameOutlineBox>> m_Boxes; // that it hides
    CGameCtnEditorCommon& m_Editor;
    const bool m_HadHelpers, m_HadConstructionHelpers, m_WasUnderground;
};

void TakeMacroDecalsPicture(CGameCtnEditorCommon& editor);

void DrawBlockProperties(CGameCtnEditorCommon& editor, const SEditorHelperDrawContext& context);
