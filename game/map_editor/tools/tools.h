#pragma once

#include "core/nod.h"
#include "game/identifier.h"

class CGameCtnArticle;
class CGameCtnBlock;
class CGameCtnBlockSkin;
class CGameCtnEditorCommon;
struct SEditorHelperDrawContext;

// Deleting articles, setting skins and card decks, finding the bases of a map (CMapBases), taking pictures, and showing
// the properties of blocks.

// Asks whether to delete an article. Files of the game, and those that are protected, stay: a message says so.
void AskDeleteArticle(CGameCtnEditorCommon& editor, CGameCtnArticle& article);
void DeleteConfirmedArticle(CGameCtnEditorCommon& editor);

// A validated map stays validated when these functions change it.
void SetBlockSkin(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const CMwNodRef<CGameCtnBlockSkin>& skin);
void StoreEventCardDeck(CGameCtnEditorCommon& editor, const CFastString& name, std::vector<SGameCtnIdentifier> cards);

void UpdateBases(CGameCtnEditorCommon& editor);
// like UpdateBases, but does not warn again that a base has several generators
void UpdateBasesWarnOnce(CGameCtnEditorCommon& editor);

// Shows the map from above, without the ground and the editor's screen.
void SwitchToTopView(CGameCtnEditorCommon& editor);
void SwitchFromTopView(CGameCtnEditorCommon& editor);

// Hides the cursor, the grid, the outlines and the marks on blocks while it lives, so that a picture can be taken. The
// place mode and the edit mode stay.
class CEditorAidsHider {
public:
    explicit CEditorAidsHider(CGameCtnEditorCommon& editor);
    ~CEditorAidsHider();
    CEditorAidsHider(const CEditorAidsHider&) = delete;

private:
    std::vector<CMwNodRef<CGameOutlineBox>> m_Boxes; // the outlines that this object has hidden
    CGameCtnEditorCommon& m_Editor;
    const bool m_HadHelpers, m_HadConstructionHelpers, m_WasUnderground;
};

void TakeMacroDecalsIconPicture(CGameCtnEditorCommon& editor);

void DrawBlockProperties(CGameCtnEditorCommon& editor, const SEditorHelperDrawContext& context);
