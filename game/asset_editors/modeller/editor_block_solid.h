#pragma once

#include "game/editors/block_solid_parameters.h"
#include "game/editors/editor.h"

// Edits the solid of a block with the modeller, at the place of the block on the map. The user edits a copy, which the
// map editor takes over only if the user saves it on leaving.
class CGameCtnEditorBlockSolid : public CGameCtnEditor {
    MW_CLASS(CGameCtnEditorBlockSolid, CGameCtnEditor)

    CGameCtnEditorBlockSolid() = default;
    explicit CGameCtnEditorBlockSolid(CGameCtnEditorBlockSolidParameters& handover) : Handover(&handover) {}

    void InitEditor(CGameCtnApp& app) override;
    void UninitEditor() override;
    void Suspend() override;
    void Resume() override;
    CMwRoutineOf<EEditorStatus> RunEditor() override; // ends at once if there is nothing to edit
    bool OnInputEvent(const SInputValue& event) override;
    void ReleaseHeldInputs() override;
    void DrawHelpers(const SEditorHelperDrawContext& context) override;

    const CMwNodRef<CGameCtnEditorBlockSolidParameters> Handover;
    CMwNodRef<CGameEditorModel> EditorModel; // null if there is nothing to edit

private:
    void ButtonBackOnClick();
    void ButtonSaveOnClick() { SaveSolid(); }
    void SaveAndQuit_OnYes();
    void SaveAndQuit_OnDiscard();
    void SaveAndQuit_OnCancel();
    void ButtonVertexAndEdgeMode_OnClick();
    void ButtonFaceMode_OnClick();
    void ButtonPreviewMode_OnClick();

    CMwNodRef<CSystemFid> FindNewFile() const;
    bool SaveSolid();
    void Leave();

    CMwNodRef<CGameCtnEditorBlockSolidInterface> EditorBlockSolidInterface;
    CMwNodRef<CPlugSolid> BlockSolid;
    CMwNodRef<CSystemFid> m_SavedFile; // null before the first save
    bool m_IsIsolated = false;         // all but the mesh is hidden
};
