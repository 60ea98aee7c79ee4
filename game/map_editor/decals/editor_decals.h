#pragma once

#include "game/editors/edit_view_context.h"
#include "game/map_editor/decals/brush.h"
#include "game/map_editor/parts.h"

#include <functional>

class CBitmapFloor;
struct SDecalTemplate;
struct SSceneHelperDrawSet;

// Places, changes and removes decals on the scenery, or on a bitmap that is laid out below the camera. An EAction that
// the user asks for waits until the next frame.
class CGameCtnEditorDecals : public CMapEditorTool {
    MW_CLASS(CGameCtnEditorDecals, CMwNod)

    CGameCtnEditorDecals();
    ~CGameCtnEditorDecals() override;

    // The functions of a tool of the map editor. Start, Stop, Pause and Update are defined in map_decals.cpp.
    void Start(CGameCtnEditorCommon& editor) override;
    void Stop() override;
    void Pause() override;
    void Continue(CGameCtnEditorCommon&) override {} // nothing to do: Update shows the brush again in the next frame
    void Update(const SEditorHelperDrawContext& context) override;
    bool OnInputEvent(const SInputValue& event) override;

    struct SContext {
        CScene* Scene;
        SGameEditViewContext View;
        CFastBuffer<CMwNodRef<CPlugDecalModel>> Models;         // the models to choose from
        CMwNodRef<CSystemFids> ModelFolder;                     // maps name the models by their paths from this folder
        std::function<void(const SBitmapDecal&)> OnPicked = {}; // called when the user picks one decal, not several
    };
    void Enter(SContext context);
    void Leave();                       // the set keeps its decals as they are now
    void SetDecalSet(SDecalLayer* set); // `set` must outlive its editing; null: nothing is edited
    SDecalLayer* GetDecalSet() const { return m_DecalSet; }
    void UpdateFrame(u32 timeMs, const SSceneHelperDrawSet* helpers);

    enum class EMode : u32 { None, Place, Modify, Delete, PickSimple, PickMulti };
    u32 GetNbDecals() const;
    s32 GetModifyIndex() const { return m_ModifyIndex; } // -1: no decal is being modified

    // Chooses the picture `id` of the model in `file`, or the first picture if `id` is unassigned. If `file` is null,
    // the pictures of all models count.
    void SelectModel(CSystemFid* file, CMwId id);
    void SetPlaceGroup(const std::vector<SBitmapDecal>& decals);
    void SaveBrushGroup();                        // saves the group of the brush under the name that was typed
    void MergeDecals(CGameCtnChallenge* fromMap); // adds the decals of `fromMap` that the edited set lacks
    void SetBitmap(CPlugBitmap* bitmap); // edits the decals of `bitmap`, unless those of the map are being edited

    CMwNodRef<CGameCtnDecalsBrush> BrushPlace, BrushModify;
    CFastStringInt StatusText; // tells the user what the brush holds, or that a bitmap could not be saved
    bool IsDirty = false;      // decals were edited since the map last got them

    // What the user can ask for. `s_Actions` has a row for each, in the same order.
    enum class EAction : u32 {
        BrushSizeInc,
        BrushSizeDec,
        BrushRollInc,
        BrushRollDec,
        BrushOpacityInc,
        BrushOpacityDec,
        BrushThicknessInc,
        BrushThicknessDec,
        BrushModelOrAtlasInc,
        BrushModelOrAtlasPrev,
        DecalFillZone,
        BrushReset,
        BrushApply,
        BrushPickSimple,
        BrushPickMulti,
        EditionModeModify,
        EditionModePlace,
        DecalBoxesShowHide,
        DecalSnapOnOff,
        BrushSwitchProj,
        BrushFlipU,
        Undo_Rewind,
        Undo_Forward,
        BitmapDecalSetAdd,
        BitmapDecalSetRemove,
        BitmapDecalSetNext,
        BitmapDecalSetPrev,
        BitmapDecalSetDuplicate,
        BitmapEditionPlaneShowHide,
        BitmapSave,
        BitmapCellGridShowHide,
        SceneBitmapsDecals_Create,
        SceneBitmapsDecals_Destroy,
        TempEditionModeDelete,
        TempEditionModePickSimple,
        TempEditionModePickMulti,
    };
    void QueueAction(EAction action) { m_Queue.push_back(action); }

private:
    using FModel = CMwNodRef<CPlugDecalModel>;
    struct SActionRow;
    struct SKeyRow;
    struct SStep { // A step for undo: from index `Start` on, `After` has replaced the decals `Before`.
        size_t Start;
        std::vector<SBitmapDecal> Before, After;
        CFastBuffer<FModel> ModelsAfter; // m_Models after the step
    };
    static const SActionRow s_Actions[];
    static const SKeyRow s_Keys[];

    // The conditions under which the user can choose an action. The tables in editor_decals.cpp name them for each
    // action.
    bool Always() const { return true; }
    bool IsPlacingOrModifying() const { return EditionMode == EMode::Place || EditionMode == EMode::Modify; }
    bool IsInApplyMode() const { return IsPlacingOrModifying() || EditionMode == EMode::Delete; }
    bool IsPickingOne() const { return EditionMode == EMode::PickSimple; }
    bool IsPickingMany() const { return EditionMode == EMode::PickMulti; }
    bool IsBitmapFloorShown() const { return m_Floor != nullptr; }
    bool HasBitmap() const { return bool(m_BitmapDecals); }

    template <EAction action> void Queue() { QueueAction(action); }
    void RunActions();
    void QueueHeldModes();
    bool IsDown(u32 key) const;
    void SetEditionMode(EMode mode);
    void EditSet(u32 timeMs);

    // Brushes.
    CGameCtnDecalsBrush& GetCurrentBrush() const { return EditionMode == EMode::Modify ? *BrushModify : *BrushPlace; }
    template <void (CGameCtnDecalsBrush::*step)(s32), s32 count> void StepBrush() { (GetCurrentBrush().*step)(count); }
    template <s32 count> void StepSize();
    template <s32 count> void StepOpacity();
    void ResetBrushSize() { GetCurrentBrush().Reset(); }
    void SwitchSnap() { BrushPlace->GridStepPos = BrushPlace->GridStepPos == 0 ? 0.2f : 0; }
    void SwitchProjectionDirection();
    void FlipBrush() { GetCurrentBrush().Decal.FlipU = !GetCurrentBrush().Decal.FlipU; }
    template <EMode mode> void RequestMode() { m_RequestedMode = mode; }
    template <EMode mode> void HoldMode() { m_FrameMode = mode; }
    template <bool Self::*flag> void Toggle() { this->*flag = !(this->*flag); }

    // Placing and changing decals. These functions are defined in placing.cpp.
    void PositionBrush();
    void UpdateSelection();
    std::vector<SBitmapDecal> ProjectOntoSurfaces(std::vector<SBitmapDecal> decals) const;
    void CreateBrushSet();
    void ReleaseBrushSet();
    void UpdateBrushSet();
    void AddDecals(const std::vector<SBitmapDecal>& decals);
    void Apply();
    void PlaceDecals();
    void StartModifyingSelected();
    void DeleteSelected();
    void WriteBrushOverDecal();
    void ShowModified(bool isShown);
    void PickSimple();
    void PickMulti();
    void FillZone();
    void SnapOnLandscape();

    // What the brush can place. These functions are defined in choosing.cpp.
    void AddModel(const FModel& model);
    bool CanOffer(const CPlugDecalModel& model) const;
    void RebuildTemplates(CSystemFid* file, bool ofBrushGroup);
    std::vector<SDecalTemplate> ListTemplates(const CSystemFid* file, bool ofBrushGroup) const;
    void ApplyTemplate();
    template <bool isForward> void StepTemplate();
    void ShowDescription() { StatusText = GetCurrentBrush().GetDescription(); }

    // Undo. These functions are defined in history.cpp.
    void ReplaceDecals(std::vector<SBitmapDecal> decals); // also forgets which decals are selected or being modified
    void ForgetMissingDecals();
    void OnEdited();
    void PushUndoState();
    template <s32 way> void StepHistory();
    void Undo_Clear();

    // The decal sets of a bitmap. These functions are defined in bitmap_editing.cpp.
    std::vector<SDecalPlacement>* GetCurrentSetOfBitmap() const; // the current set of Bitmap; null if there is none
    void CreatePlane();
    void DestroyPlane();
    void CreateOrDestroyPlane() { m_Floor ? DestroyPlane() : CreatePlane(); }
    void StoreBitmapSet();
    void LoadBitmapSet();
    template <bool isCopy> void InsertBitmapSet();
    void RemoveBitmapSet();
    template <s32 way> void StepBitmapSet();
    void SaveBitmap();
    void ShowSceneBitmapsDecals();
    void HideSceneBitmapsDecals();
    void BitmapDecalSetFlipX();
    void BitmapDecalSetRemoveTooCloseDecals();
    void BitmapDecalSetRemoveInvalidDecals();
    void BitmapDecalSetRemoveInvalidDecalsAllSets();
    void SetTestDensity(bool isTested);
    void SetDensity(float testedDensity);
    void UpdateDensity();

    // Lines that help the user: defined in drawing.cpp.
    void DrawHelpers(const SSceneHelperDrawSet& set) const;
    void DrawCells(const SSceneHelperDrawSet& set) const;
    void DrawDecals(const SSceneHelperDrawSet& set) const;
    void DrawBrush(const SSceneHelperDrawSet& set) const;

    u32 GetNbDecalsInBrush() const;
    void SelectInInventory(const SBitmapDecal& decal);
    bool ChooseBlockDecals() const;

    CMwNodLink<CScene> Scene;
    CMwNodLink<CSceneDecalsManager> DecalsMgr;
    SGameEditViewContext m_View;
    CMwNodRef<CSystemFids> m_ModelFolder;
    std::function<void(const SBitmapDecal&)> m_OnPicked;
    CMwNodLink<CGameCtnEditorCommon> m_MapEditor;
    u32 EffectFlickerFrequency = 500; // in ms: the time in which the modified decal blinks once
    bool ShowHelpers = false;

    SDecalLayer* m_DecalSet = nullptr;
    SDecalLayer::EGroup m_FormerGroup = SDecalLayer::Static; // m_DecalSet gets this group back after its editing
    std::unique_ptr<SDecalLayer> m_BrushSet;                 // what the brush would place
    std::vector<SBitmapDecal> m_BrushSetSource;              // the decals from which m_BrushSet was made
    std::unique_ptr<SDecalLayer> m_AllButModified;           // all but the modified decal, while that is hidden
    std::vector<u32> m_Selection;                            // indices in m_DecalSet, found anew in each frame
    s32 m_ModifyIndex = -1;
    EMode EditionMode = EMode::Place;
    // m_FrameMode: the mode of this frame, which held keys may choose
    EMode m_RequestedMode = EMode::Place, m_FrameMode = EMode::Place;
    std::vector<EAction> m_Queue;

    CFastBuffer<FModel> m_Models;
    CMwNodRef<CSystemFid> m_TemplateModel; // null: all models
    std::vector<SDecalTemplate> m_Templates;
    u32 m_TemplateIndex = 0;

    std::vector<SStep> m_Steps;            // the first step leads from nothing to the first state
    std::vector<SBitmapDecal> m_LastState; // the decals after the last stored step, undo or redo
    s32 m_StateIndex = -1;

    CMwNodRef<CPlugBitmap> Bitmap;
    CMwNodRef<CPlugBitmapDecals> m_BitmapDecals;
    u32 BitmapDecalSet = 0;
    std::unique_ptr<CBitmapFloor> m_Floor; // null unless the decals of a bitmap are edited
    std::unique_ptr<SDecalLayer> m_BitmapEditSet, m_DensitySet;
    bool m_IsCellGridShown = false;
    float UVDistMax = 0.02f;
    bool TestDensity = false;
    float Density = 0.5f;
    bool m_IsDensitySetUpToDate = false; // whether m_DensitySet fits the present TestDensity and Density
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnEditorDecals::EMode> = {
    "", { "", "Place", "Modify", "Delete", "PickSimple", "PickMulti" }
};
