#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "game/map_editor/edit_event.h"
#include "input/desc.h"

class CGameCtnEditorCommon;
enum class EInventory : u32;
struct SEditorHelperDrawContext;

// Interfaces to the parts of the map editor. A missing part is null, and the editor goes on without it.

// Knows the place of the cursor. CGameCtnCursor derives from this class and also shows the place.
class CMapEditorCursor : public CMwNod {
public:
    virtual void EnterScene(CGameScene*) {} // null: the cursor leaves its scene

    SMapCursorPlace Place;
    GmNat3 SubdivFactors{ 1, 1, 1 }; // into how many parts the cursor divides a cell along each axis
};

// Has the editor's buttons and inventories. CGameCtnEditorCommonInterface implements it.
class CMapEditorScreen : public CMwNod {
public:
    virtual void Init(CGameCtnEditorCommon& editor) = 0;
    virtual void SetShown(bool isShown) = 0;
    virtual void Update() = 0;              // to be called in each frame
    virtual void OnModesChanged() = 0;      // shows the buttons, the inventory and the tools of the new modes
    virtual void OnValidationChanged() = 0; // shows whether the map is validated
    virtual bool OnInputEvent(const SInputValue& event) = 0;
    virtual bool HasFocus() const = 0;
    virtual bool IsDialogShown() const = 0; // whether one of the screen's own dialogs is open
    virtual bool IsTyping() const { return false; }
    virtual void ToggleBlockRotation() = 0;
    virtual void EditSnapCamera() {} // lets the user choose where the picture of the map is taken
    // Shows the icon that `camera` sees, in a dialog with buttons; null hides the dialog. Returns false if the screen
    // has no such dialog, or is using it for the picture of the map.
    virtual bool ShowIconDialog(CSceneCamera* /*camera*/) { return false; }

    virtual bool HasArticles(EInventory page) const = 0;
    virtual CMwNodRef<CGameCtnCollector> GetSelectedModel(EInventory page) const = 0;
    virtual void SelectFirstArticle(EInventory page) = 0;
    virtual void ChooseRow(u32 index) = 0; // `index` counts in the list that was opened last
    // closes the directory that was opened last; if none is open, deselects the article
    virtual void CloseDirectoryOrDeselect() = 0;
    // adds one to the stock of the selected article, or takes one away; returns false if users cannot change that stock
    virtual bool ChangeStock(bool adds) = 0;
    virtual void OnArticlesChanged() = 0; // the articles of the environment have changed
    virtual void SelectModel(EInventory /*page*/, const CGameCtnCollector& /*model*/) {}

    virtual CControlFrame* GetPluginFrame() const = 0; // the frame for the pages of plug-ins; null: there is none
    virtual void ShowPlugins(const CFastBuffer<CMwNodRef<CGameCtnArticle>>& plugins) = 0;
    virtual void MarkPlugin(const CFastStringInt& name, bool isOpen) = 0;
    virtual void ShowPluginToEdit(const CFastStringInt& name) = 0; // hides FramePluginEdition if `name` is empty
};

// The tools that edit decals, traffic and bodies. Each tool lasts as long as its place mode. Dialogs, undo and saving
// only pause the tool: meanwhile the map has what the tool has made, and the tool itself is not seen.
class CMapEditorTool : public CMwNod {
public:
    virtual void Start(CGameCtnEditorCommon& editor) = 0;
    virtual void Stop() = 0; // ends the tool; what it has made stays on the map
    virtual void Pause() { Stop(); }
    virtual void Continue(CGameCtnEditorCommon& editor) { Start(editor); }
    virtual void Update(const SEditorHelperDrawContext& context) = 0;
    virtual bool OnInputEvent(const SInputValue& event) = 0;
    // the user has chosen an article in the inventory; only EditorTraffic is told
    virtual void OnTrafficArticleChosen() {}
};

// Dialogs that the menus show for the editor.
class SMapEditorDialogs {
public:
    virtual void ShowHelp() = 0;
    virtual void ChooseSkin(CGameCtnBlock& block) = 0;
    virtual void ChooseEventCards(CGameCtnBlock& block) = 0;
    virtual void ChooseDecals(CGameCtnBlock& block) = 0;
    virtual void EditSpecialProperty(CGameCtnBlock& block) = 0;
    virtual void EditEventCardDecks() = 0; // edits the map's decks of event cards
    virtual void Close() = 0;              // closes the dialog that is open

protected:
    ~SMapEditorDialogs() = default;
};
