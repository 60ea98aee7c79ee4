#pragma once

#include "core/buffer.h"
#include "game/editors/editor.h"
#include "game/map_editor/actions.h"
#include "game/map_editor/edit_event.h"
#include "game/map_editor/modes.h"
#include "game/map_editor/placement/edited_map.h"

class CBlockEditor;
class CGameTask;
class CIconCapture;
class CMapEditorCursor;
class CMapEditorInput;
class CMapEditorScreen;
class CMapEditorTool;
class CMapEditorPlugins;
class SMapEditorDialogs;
struct SGameCameraState;

// How the editor begins.
struct SGameCtnEditorSetup {
    SCameraOrbitalKey Camera;
    GmNat3 Coord;
    u32 Dir = kNorth;
    bool IsGridVisible = false;
    u32 MaxCoppers = 0; // becomes CGameCtnEditorCommon::NbMaxCoppers
};

// Edits a map: blocks, ground, items and more. The free, the puzzle and the simple editor share this class. It holds
// the map, the modes and the chosen models. Most tools that work on these are functions elsewhere, which take the
// editor as a parameter.
class CGameCtnEditorCommon : public CGameCtnEditor {
    MW_CLASS(CGameCtnEditorCommon, CGameCtnEditor)

    enum EFeature : u8 { kTrafficFeature = 1, kOffZoneFeature = 2, kBodiesFeature = 4 };
    CGameCtnEditorCommon(EMapEditor kind, u8 features = 0);
    ~CGameCtnEditorCommon() override;

    void InitEditor(CGameCtnApp& app) override;
    void UninitEditor() override;
    void Activate() override;
    void Deactivate() override;
    void Suspend() override;
    void Resume() override;
    EMapEditor GetMapEditor() const override { return Map.Kind; }
    void OnValidationChanged() override;
    void OnMapSaved() override;
    bool GetDriveStart(SDriveStart* driveStart) const override;

    bool OnInputEvent(const SInputValue& event) override;
    void ReleaseHeldInputs() override;
    void DrawHelpers(const SEditorHelperDrawContext& context) override;
    void UpdateFrame() override;
    bool IsUnderMenu() const override;
    bool HasInterfaceFocus() const override;

    // StartEditing may be called once, between InitEditor and the first Activate. If it was not, Activate calls it with
    // the default setup.
    virtual SGameCtnEditorSetup GetDefaultSetup() const;
    // if the cell in `setup` lies outside the map, the default setup is used
    virtual void StartEditing(const SGameCtnEditorSetup& setup);
    virtual void BuildInterface();
    // Takes over what a player has built on the same map before. Returns false if that does not fit this map, or if
    // this is the free editor.
    virtual bool LoadBlocksFromMap(CGameCtnChallenge&) { return false; }

    // Does what an event asks of the cursor: see CGameCtnEditorFree.
    virtual void HandleEditEvent(SGameCtnEditEvent&) {}
    // Dialogs and tools call CommitChange after a change that undo is to take back: it marks the map as changed, and
    // adds a step for undo. After a change of the Looks alone, the map stays validated. After a change of the Rules, it
    // has to be validated anew, unless this was already done with the same course and rules.
    enum class EChange { Course, Rules, Looks };
    void CommitChange(EChange change = EChange::Course);
    void MarkChanged(EChange change); // like CommitChange, but adds no step for undo
    virtual void AutoSave();          // adds a step for undo, and does nothing else
    virtual void UndoRedo(bool isUndo);
    virtual void RunHelperAction(); // shows the grid if it is hidden, and else hides it
    virtual void ComputeDecals() {}
    void OnMapModified(bool tellsPlugins = true);
    void SetMapMusicPackDesc(CSystemPackDesc* music); // null: the map has no music of its own

    // Empties the map, and returns whether anything was removed. With `saves`, adds an undo step. Without it, the
    // caller is a plug-in, which knows of the change.
    bool Sweep(ESweep what, bool saves);

    // Modes: game/map_editor/modes.cpp. LeavePlaceMode ends the tools of the place mode, and does nothing if they have
    // ended already. `Modes` still names the mode, so that Resume can enter it again.
    SMapEditorModes GetModes() const { return Modes; }
    void SetPlaceMode(EPlaceMode mode);
    void LeavePlaceMode();
    void SetEditMode(EEditMode mode, bool toggles);
    void SetUnderground(bool isUnderground);
    void Quit();
    void RequestExitWithParameter(u32 parameter);
    void PrepareTestExit();

    // Selecting models: game/map_editor/models.cpp. Null selects none.
    void SelectBlockModel(CGameCtnBlockInfo* model);
    void SelectTerrainBlockModel(CGameCtnBlockInfo* model);
    void SelectObjectModel(CGameCtnObjectInfo* model);
    void SelectTrafficObjectModel(CGameCtnObjectInfo* model);
    // selects none if the environment lacks parts of the macroblock
    void SelectMacroblockModel(CGameCtnMacroBlockInfo* model);
    void SelectCopyPasteMacroblock(CGameCtnMacroBlockInfo* model);
    void SyncModelFromInterface(EInventory page);
    // shows in the inventory that `model` is selected
    void SelectInInventory(EInventory page, const CGameCtnCollector* model);
    void OnArticleChosen(); // the user has chosen an article in the interface
    // the model that the cursor places in the modes Block, Terraform, Macroblock and CopyPaste, all of a macroblock as
    // one block; null in other place modes
    CGameCtnBlockInfo* GetCurrentArticle() const;
    CGameCtnBlockInfo* GetMacroblockArticle() const;
    // the model whose icon is made: the macroblock to save, or the edited block
    CGameCtnCollector* GetEditedCollector() const;
    void ReleaseBlockEditorPreview();
    // shows the model at the cursor, to be edited there; null ends the editing
    void EditBlockModel(CGameCtnBlockInfo* model);
    void EditBlockSolid(CGameCtnBlock* block); // ends this editor, so that another one can edit the solid of the block

    void DeleteArticle_OnYes(); // deletes the file of ArticleToDelete, and removes the article from the inventory
    void Press(EMapAction action) { OnInputEvent({ GetInput(action), 1 }); } // as if the action's key was pressed

    CMapEditorCursor* GetCursor() const;
    u32 GetCursorDir() const;
    CMapEditorScreen* GetScreen() const;
    CMapEditorInput& GetInputs() const { return *m_Input; }
    bool HasArticles(EInventory page) const;
    void ShowMessage(std::u16string_view text, bool needsTranslation = true) const;
    using CGameCtnEditor::GetInputPort;

    void SetCursorLevel(u32 level);
    void UpdateGrid(); // shows or hides the grid, and moves it to the cursor's level
    void ShowCamera(const CGameControlCamera& control) const;

    const u8 Features;
    bool IsPuzzleOrSimple() const { return Map.IsPuzzleOrSimple(); }
    u32 ExitParameter = 0; // the parameter of EEditorStatus::TestWithParameter
    struct SScriptSave {
        CFastStringInt Name, Folder;
    } ScriptSave; // the file to which EEditorStatus::SaveFromScript saves the map
    enum class ETestStart : u32 { Map, MapWithMode, Cursor } TestStart = ETestStart::Map;

    CMwNodRef<CGameCtnChallenge> Challenge;
    CEditedMap Map; // changes `Challenge`
    CMwNodRef<CGameCtnCursor> Cursor;
    CMwNodRef<CGameCtnVehicleSpawnCursor> VehicleSpawnCursor;
    CMwNodRef<CGameCtnEditorCommonInterface> EditorInterface;
    CMwNodRef<CGameControlCameraEditorOrbital> OrbitalCameraControl;
    // DecalCamera is for decals, FreeCameraControl for CThumbnailCameraDialog and the particle editor.
    CMwNodRef<CGameControlCameraFree> DecalCamera, FreeCameraControl;
    SMapEditorDialogs* Dialogs = nullptr; // outlives the editor

    // The cursor.
    u32 CursorLevel = 0;
    GmNat3 LastCursorCoord;     // the cell from which keys move the cursor
    u32 CurrentPivot = 0;       // an index into the item's PivotPositions
    bool IsPivotChosen = false; // whether the user has chosen the pivot for this item
    float MouseMoveDist = 0;
    bool IsCursorMovedByKeys = true; // false: the mouse moves the cursor
    bool IsDraggingBox = false;
    SGameCtnSubCell DragFrom, DragTo; // the corners of the box that the user drags
    // the block under the mouse or the cursor, if it can be picked, while GetModes().PicksUnderMouse()
    CMwNodLink<CGameCtnBlock> PickedBlock;
    CMwNodLink<CGameCtnAnchoredObject> PickedItem;
    // The part of the screen that the cursor's box took up when keys last moved it: X across, and Z upwards. The whole
    // screen reaches from -1 to 1.
    float CameraTargetMinX = 0, CameraTargetMaxX = 0, CameraTargetMinZ = 0, CameraTargetMaxZ = 0;
    float CameraAngle = 0;

    // What the editor places.
    CMwNodRef<CGameCtnBlockInfo> CurrentBlockInfo, CurrentTerrainBlockInfo;
    CMwNodRef<CGameCtnObjectInfo> CurrentObjectInfo, CurrentTrafficObjectInfo;
    CMwNodRef<CGameCtnMacroBlockInfo> CurrentMacroBlockInfo, CopyPasteMacroBlockInfo;
    bool UseNewTerraforming = true;
    u32 IterationsRecursive = 1;
    u32 NbMaxCoppers = 0; // MaxCoppers of the setup; only NbAvailableCoppers uses it, and no tool refuses to exceed it
    // the cells that are selected for copying: game/map_editor/selection/selection.h
    std::vector<GmNat3> SelectedCoords;
    CFastBuffer<GmNat3> CustomSelectionCoords; // the cells that a script marks, or lets the user mark
    static constexpr GmColor kMarkColor{ 0.17f, 0.05f, 0.17f };
    GmColor CustomSelectionColor = kMarkColor;
    bool ShowsCustomSelection = true; // false if the script hides the cells of CustomSelectionCoords

    // What the editor shows.
    bool IsGridVisible = false, IsUnderground = false;
    bool ShowsMacroDecals = false, ShowsBlockStock = false;
    bool EditsMapDecals = false; // the user edits the decals of the map itself, until the place mode changes
    CMwNodRef<CSceneMobil> Grid;
    CMwNodRef<CGameOutlineBox> UndergroundBox, SelectionBox, CustomSelectionBox, OffZoneSelectionBox, DragBox;
    GmColor GridColor{ 1, 1, 1 };
    float GridColorAlpha = 0.2f;
    // Both are null outside EPlaceMode::BlockProperty.
    std::shared_ptr<class CPropertyLabels> PropertyLabels;
    std::shared_ptr<class CJumpPaths> JumpPaths;
    bool WasWarnedOfExtraGenerators = false; // the user was told that a base has several generators: see CMapBases

    // Scripts.
    const CMwNodRef<CMapEditorPlugins> PluginManager; // game/map_editor/script/plugins.h
    CFastBuffer<CMwNodRef<CGameCtnEditorPluginScriptHandler>> EditorPlugins;
    CMwNodRef<CGameCtnEditorMapTypeScriptHandler> EditorMapType;
    // the place of the edited plug-in's window, in units of its own: see CMapEditorPlugins::MoveWindowToPluginOffset
    GmInt3 PluginOffset;
    CMwNodLink<CSystemFid> PluginToEdit;

    // Tools.
    CMwNodRef<CGameCtnEditorDecals> EditorDecals;
    CMwNodRef<CGameCtnEditorTraffic> EditorTraffic;
    CMwNodRef<CGameCtnEditorBody> EditorBody;
    CMwNodRef<CGameActorsManager> ActorsManager;
    CMwNodRef<CGameCtnEditChallengePrecalcParticles> PrecalcParticleEditor;
    CMwNodLink<CGameCtnMacroBlockInfo> MacroBlockInfoToSave;
    CMwNodLink<CGameCtnArticle> ArticleToDelete;
    CMwNodRef<CPlugFileImg> MacroDecalsIconPicture; // becomes the icon of the next group of decals that is saved
    std::shared_ptr<CBlockEditor> BlockEditor;      // null unless the user edits a block
    std::shared_ptr<CIconCapture> IconCapture;      // null unless the dialog for the icon is open
    CMwNodRef<CGameCtnBlock> BlockEditor2_Block;
    CMwNodRef<CGameCtnBlockInfo> BlockEditor2_BlockInfo;
    CMwNodRef<CPlugSolid> BlockEditor2_BlockSolid;
    CFastString BlockEditor2_Text;
    CFastStringInt MacroDecalsEditor_Text, SkinText;
    CFastString DebugShootIconName;

protected:
    SInputActionMap* CreateActionMap() override;
    // Makes a part of the editor by its class. Returns null for a class that the program lacks.
    virtual CMwNodRef<CMwNod> CreatePart(u32 classId) const;

private:
    friend CMapEditorInput; // needs SweepAndSave

    template <EMapAction action> void PressButton() { Press(action); }
    template <auto tool> void Use() // calls the function `tool` if there is a map to edit
    {
        if (HasMap()) tool(*this);
    }
    template <EEditorStatus status> void EndRun() { SetStatus(status); }
    template <EEditMode mode, bool toggles> void SwitchEditMode() { SetEditMode(mode, toggles); }
    template <bool Self::*flag> void Toggle();
    void ToggleMixMapping();
    template <ESweep what> void SweepAndSave()
    {
        if (HasMap()) Sweep(what, true);
    }
    void SweepSelectionAndSave();
    bool HasMap() const; // whether there is a map that can be edited
    void ButtonComputeShadowsOnClick();
    void ButtonCreateDeckOnClick();
    void ButtonMacroDecalApplyScreenshot_OnClick() { ShowMessage(u"Nothing was saved.", false); }
    void ButtonShowChallengeDetailsOnClick();
    void EditorPluginCreateOnClick();
    void EditorPluginEditOnClick();
    void ButtonHelpOnClick();
    void ZoomIn();
    void ZoomOut();

    CGameCtnBlock* GetTerrainBlockAtCursor() const;
    void RefuseBlock(CMwNod*);
    s32 GetNbAvailableCoppers() const;
    template <s32 GmInt3::*axis> s32 GetPluginOffset() const { return PluginOffset.*axis; }
    template <s32 GmInt3::*axis> void SetPluginOffset(s32 value) { PluginOffset.*axis = value, MovePluginWindow(); }
    void MovePluginWindow();
    void ReloadPlugins();
    void UnloadPlugins();

    float GetGridColorAlpha() const { return GridColorAlpha; }
    void SetGridColorAlpha(float alpha) { GridColorAlpha = alpha, UpdateGrid(); }

    void EnterCurrentPlaceMode();
    std::vector<CMwNodRef<CMwNod>> GetStartedTools() const;
    void PauseTools(bool arePaused);
    void OnModesChanged();
    void UseDecalCamera(bool isUsed);
    void ApplyUndergroundView(bool isUnderground);
    void MakeGrid();
    void RemoveGrid();
    void UpdateCamera(const SEditorHelperDrawContext& context);

    // The camera's state before the editor began, which is restored when the editor ends.
    std::unique_ptr<SGameCameraState> m_CameraBeforeEditor;
    SMapEditorModes Modes;
    bool m_IsInCurrentPlaceMode = false; // false from LeavePlaceMode to EnterCurrentPlaceMode
    bool m_AreToolsPaused = false;
    const std::unique_ptr<CMapEditorInput> m_Input;
    const std::unique_ptr<CGameTask> m_MapDetailsDialog; // the dialog with the details of the map
};
