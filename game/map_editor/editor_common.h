#pragma once

#include "core/buffer.h"
#include "game/editors/editor.h"
#include "game/map/blocks/block.h"
#include "game/map_editor/actions.h"
#include "game/map_editor/edit_event.h"
#include "game/map_editor/modes.h"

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
struct SMapPlacement;

// How the editor begins.
struct SGameCtnEditorSetup {
    SCameraOrbitalKey Camera;
    GmNat3 Coord;
    u32 Dir = kNorth;
    bool IsGridVisible = false;
    u32 MaxCoppers = 0; // that the map may cost
};

// What a check says of a block in a cell.
struct SBlockPlacementCheck {
    bool CanPlace = false;
    CFastStringInt Reason = {}; // why not
    u32 Dir = kNorth;           // it may have to turn
    bool IsGround = false;
    u32 VariantIndex = CGameCtnBlock::kNone;
};

// Edits a map: blocks, ground, items and all else on it. This is what its kinds share, the free, the puzzle and the
// simple editor. It holds the map, the modes and the models that are chosen; what works on these are functions beside
// their own code, which take the editor.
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
    EMapEditor GetMapEditor() const override { return Kind; }
    void OnValidationChanged() override;
    void OnMapSaved() override;
    bool GetView(SView* view) const override;

    bool OnInputEvent(const SInputValue& event) override;
    void ReleaseInputs() override;
    void DrawHelpers(const SEditorHelperDrawContext& context) override;
    void UpdateFrame() override;
    bool IsUnderMenu() const override;
    bool HasInterfaceFocus() const override;

    // Once, between InitEditor and the first Activate, which else begins as usual.
    virtual SGameCtnEditorSetup GetDefaultSetup() const;
    virtual void StartEditing(const SGameCtnEditorSetup& setup); // one outside the map: as usual
    virtual void BuildInterface();
    // What a player has built on the same map before. False when this is another one, or nobody solves it here.
    virtual bool LoadBlocksFromMap(CGameCtnChallenge&) { return false; }

    // What an event asks of the cursor: see the kinds of editors.
    virtual void HandleEditEvent(SGameCtnEditEvent&) {}
    // After each change of the map, whichever dialog or tool has made it: a step for undo, and a map to be saved. Where
    // only its looks have changed, it can be driven as before; by other rules, once it was driven by them.
    enum class EChange { Course, Rules, Looks };
    void KeepChange(EChange change = EChange::Course);
    void NoteChange(EChange change); // without a step
    virtual void AutoSave();         // the step alone
    virtual void UndoRedo(bool isUndo);
    virtual void RunHelperAction(); // whatever tool has the keys
    virtual void ComputeDecals() {}
    virtual void OnMapModified();
    void SetMapMusicPackDesc(CSystemPackDesc* music); // null: that of the game

    // Placing and removing, for tools and scripts: with the ground that a block needs, and with all that follows from
    // it. More of this, and what it works with: game/map_editor/placement/.
    virtual SBlockPlacementCheck CanPlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir,
                                               bool noDestruction);
    CGameCtnBlock* PlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir, bool noDestruction = false,
                              u32 mobilVariant = CGameCtnBlock::kNone); // none: any
    virtual bool RemoveBlock(CGameCtnBlock& block, bool records);       // records: what it was in the way of comes back
    virtual bool RemoveRectGroup(CGameCtnBlock& block);
    // One block and its pillars, on the ground as it is. Without a variant it gets the one that fits.
    virtual CGameCtnBlock* PlaceBlockAt(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin,
                                        const CGameCtnBlock::SPlace& place, bool fixesNeighbours, bool withPillars);
    // The block alone, for undo, terrain and what changes its shape. Neighbours wait to be fixed.
    virtual CGameCtnBlock* PlaceBlockRaw(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin,
                                         const CGameCtnBlock::SPlace& place, bool withPillars);
    virtual bool RemoveBlockRaw(CGameCtnBlock& block, bool fixesNeighbours, bool withPillarsBelow);
    virtual void PlacePillars(CGameCtnBlockInfoVariantAir& variant, CGameCtnBlockSkin* skin,
                              const CGameCtnBlock::SPlace& place, u32 unit = CGameCtnBlock::kNone); // none: all
    virtual CGameCtnBlock* PlaceOrKeepBlock(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin,
                                            const CGameCtnBlock::SPlace& place, bool* isNew);
    virtual void RemovePillarColumn(CGameCtnBlockUnit& unit, bool fixesNeighbours);
    // False when there was nothing to remove. Saving adds an undo step.
    virtual bool SweepBlocks(bool saves);
    virtual bool SweepTerrain(bool saves);
    virtual bool SweepOffZone(bool saves);
    virtual bool SweepObjects(bool saves);
    virtual bool SuperSweep(bool saves);
    virtual bool SweepSelection(bool saves);
    const std::unique_ptr<SMapPlacement> Placement; // what these remember

    // Where blocks are counted. A rectangle needs one for each cell.
    virtual bool IsOutOfStock(const CGameCtnBlockInfo&, const GmNat3& /*from*/, const GmNat3& /*to*/) const
    {
        return false;
    }
    virtual void OnBlockCounted(const CGameCtnBlock&, bool /*isPlaced*/) {} // each one that comes or goes

    // Modes: game/map_editor/modes.cpp. A mode is left once, and entered again when the editor stays.
    SMapEditorModes GetModes() const { return Modes; }
    void SetPlaceMode(EPlaceMode mode);
    void LeavePlaceMode();
    void SetEditMode(EEditMode mode, bool toggles);
    void SetUnderground(bool isUnderground);
    void Quit();
    void RequestExitWithParameter(u32 parameter);
    void PrepareTestExit();

    // Models: game/map_editor/models.cpp. Null for none.
    void SelectBlockModel(CGameCtnBlockInfo* model);
    void SelectTerrainBlockModel(CGameCtnBlockInfo* model);
    void SelectObjectModel(CGameCtnObjectInfo* model);
    void SelectTrafficObjectModel(CGameCtnObjectInfo* model);
    void SelectMacroblockModel(CGameCtnMacroBlockInfo* model); // nothing when the environment lacks parts of it
    void SelectCopyPasteMacroblock(CGameCtnMacroBlockInfo* model);
    void SyncModelFromInterface(EInventory page);
    void ShowChoice(EInventory page, const CGameCtnCollector* model); // there, if it was made elsewhere
    void OnArticleChosen();                                           // in the interface
    CGameCtnBlockInfo* GetCurrentArticle() const;                     // that the cursor would place
    CGameCtnBlockInfo* GetMacroblockArticle() const;
    CGameCtnCollector* GetEditedCollector() const; // whose icon is made
    void ReleaseBlockEditorPreview();
    void EditBlockModel(CGameCtnBlockInfo* model); // from the cursor on; null ends it
    void EditBlockSolid(CGameCtnBlock* block);     // of the map, in an editor of its own

    void DeleteArticle_OnYes();                                              // that was asked about
    void Press(EMapAction action) { OnInputEvent({ GetInput(action), 1 }); } // as if its key was pressed

    CMapEditorCursor* GetCursor() const;
    CMapEditorScreen* GetScreen() const;
    CMapEditorInput& GetInputs() const { return *m_Input; }
    bool HasArticles(EInventory page) const;
    void ShowMessage(std::u16string_view text, bool isTranslated = true) const;
    using CGameCtnEditor::GetInputPort;

    void SetCursorLevel(u32 level);
    void UpdateGrid(); // the plane that shows the level

    const EMapEditor Kind;
    const u8 Features;
    bool IsLimited() const { return Kind == EMapEditor::Puzzle || Kind == EMapEditor::Simple; }
    u32 ExitParameter = 0; // of EEditorStatus::TestWithParameter
    struct SScriptSave {
        CFastStringInt Name, Folder;
    } ScriptSave; // of EEditorStatus::SaveFromScript
    enum class ETestStart : u32 { Map, MapWithMode, Cursor } TestStart = ETestStart::Map;

    CMwNodRef<CGameCtnChallenge> Challenge;
    CMwNodRef<CGameCtnCursor> Cursor;
    CMwNodRef<CGameCtnVehicleSpawnCursor> VehicleSpawnCursor;
    CMwNodRef<CGameCtnEditorCommonInterface> EditorInterface;
    CMwNodRef<CGameControlCameraEditorOrbital> OrbitalCameraControl;
    CMwNodRef<CGameControlCameraFree> DecalCamera, FreeCameraControl; // in its mode; of the particle editor
    SMapEditorDialogs* Dialogs = nullptr;                             // outlives the editor

    // The cursor.
    u32 CursorLevel = 0;
    GmNat3 LastCursorCoord;     // from which keys move it
    u32 CurrentPivot = 0;       // of the item
    bool IsPivotChosen = false; // by its key, until another item comes
    float MouseMoveDist = 0;
    bool IsCursorMovedByKeys = true; // else by the mouse
    bool IsDraggingBox = false;
    SGameCtnSubCell DragFrom, DragTo;      // its corners
    CMwNodLink<CGameCtnBlock> PickedBlock; // under the mouse
    CMwNodLink<CGameCtnAnchoredObject> PickedItem;
    float CameraTargetMinX = 0, CameraTargetMaxX = 0, CameraTargetMinZ = 0, CameraTargetMaxZ = 0; // where it is seen
    float CameraAngle = 0;

    // What it places.
    CMwNodRef<CGameCtnBlockInfo> CurrentBlockInfo, CurrentTerrainBlockInfo;
    CMwNodRef<CGameCtnObjectInfo> CurrentObjectInfo, CurrentTrafficObjectInfo;
    CMwNodRef<CGameCtnMacroBlockInfo> CurrentMacroBlockInfo, CopyPasteMacroBlockInfo;
    bool HackMixMapping = false; // on any ground
    bool UseNewTerraforming = true, HackForceTerrainBulldozeForbidden = false;
    u32 IterationsRecursive = 1;
    u32 NbMaxCoppers = 0;                      // that the map may cost
    std::vector<GmNat3> SelectedCoords;        // to be copied: game/map_editor/selection/selection.h
    CFastBuffer<GmNat3> CustomSelectionCoords; // of scripts
    static constexpr GmColor kMarkColor{ 0.17f, 0.05f, 0.17f };
    GmColor CustomSelectionColor = kMarkColor;
    bool ShowsCustomSelection = true; // as its script has said last

    // What is seen.
    bool IsGridVisible = false, IsUnderground = false;
    bool ShowsMacroDecals = false, ShowsBlockStock = false;
    bool EditsMapDecals = false; // as long as their mode lasts, also after the map was saved
    CMwNodRef<CSceneMobil> Grid;
    CMwNodRef<CGameOutlineBox> UndergroundBox, SelectionBox, CustomSelectionBox, OffZoneSelectionBox, DragBox;
    GmColor GridColor{ 1, 1, 1 };
    float GridColorAlpha = 0.2f;
    std::shared_ptr<class CPropertyLabels> PropertyLabels; // in their mode

    // Scripts.
    const CMwNodRef<CMapEditorPlugins> Plugins; // game/map_editor/script/plugins.h
    CFastBuffer<CMwNodRef<CGameCtnEditorPluginScriptHandler>> EditorPlugins;
    CMwNodRef<CGameCtnEditorMapTypeScriptHandler> EditorMapType;
    GmInt3 PluginOffset; // of the window of the one that is edited
    CMwNodLink<CSystemFid> PluginToEdit;

    // Tools.
    CMwNodRef<CGameCtnEditorDecals> EditorDecals;
    CMwNodRef<CGameCtnEditorTraffic> EditorTraffic;
    CMwNodRef<CGameCtnEditorBody> EditorBody;
    CMwNodRef<CGameActorsManager> ActorsManager;
    CMwNodRef<CGameCtnEditChallengePrecalcParticles> PrecalcParticleEditor;
    CMwNodLink<CGameCtnMacroBlockInfo> MacroBlockInfoToSave;
    CMwNodLink<CGameCtnArticle> ArticleToDelete;
    CMwNodRef<CPlugFileImg> MacroDecalsPicture; // that was taken last
    CMwNodLink<CGameCtnBlock> BlockEditor_PreviewBlock;
    CMwNodRef<CGameCtnBlockInfo> BlockEditor_PreviewBlockInfo;
    std::shared_ptr<CBlockEditor> BlockEditor; // in its place modes
    std::shared_ptr<CIconCapture> IconCapture; // while its dialog is open
    CMwNodRef<CGameCtnBlock> BlockEditor2_Block;
    CMwNodRef<CGameCtnBlockInfo> BlockEditor2_BlockInfo;
    CMwNodRef<CPlugSolid> BlockEditor2_BlockSolid;
    CFastString BlockEditor2_Text;
    CFastStringInt MacroDecalsEditor_Text, SkinText;
    CFastString DebugShootIconName;

protected:
    SInputActionMap* CreateActionMap() override;
    // Parts by their class; null as long as nobody has built it.
    virtual CMwNodRef<CMwNod> CreatePart(u32 classId) const;

private:
    friend CMapEditorInput; // asks whether to sweep

    template <EMapAction action> void PressButton() { Press(action); }
    template <auto tool> void Use() // a function beside its own code
    {
        if (HasMap()) tool(*this);
    }
    template <EEditorStatus status> void EndRun() { SetStatus(status); }
    template <EEditMode mode, bool toggles> void SwitchEditMode() { SetEditMode(mode, toggles); }
    template <bool Self::*flag> void Toggle();
    template <bool (Self::*sweep)(bool)> void SweepAndSave()
    {
        if (HasMap()) (this->*sweep)(true);
    }
    void SweepSelectionAndSave();
    bool HasMap() const; // that can be edited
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

    void EnterPlaceMode();
    std::vector<CMwNodRef<CMwNod>> GetTools() const;
    void PauseTools(bool arePaused);
    void OnModesChanged();
    void UseDecalCamera(bool isUsed);
    void ApplyUnderground(bool isUnderground);
    void MakeGrid();
    void RemoveGrid();
    void ShowCamera(const CGameControlCamera& control) const;
    void UpdateCamera(const SEditorHelperDrawContext& context);

    std::unique_ptr<SGameCameraState> m_CameraBefore; // the editor came
    SMapEditorModes Modes;
    bool m_IsInPlaceMode = false; // not left
    bool m_AreToolsPaused = false;
    const std::unique_ptr<CMapEditorInput> m_Input;
    const std::unique_ptr<CGameTask> m_Dialog; // that was opened last
};
