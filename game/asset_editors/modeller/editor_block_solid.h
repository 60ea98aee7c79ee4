#pragma once

#include "game/editors/block_solid_parameters.h"
#include "game/editors/editor.h"

// Edits what a block of a map looks like, with the modeller, where the block stands. It works on a copy: the editor of
// the map takes over what was saved.
class CGameCtnEditorBlockSolid : public CGameCtnEditor {
    MW_CLASS(CGameCtnEditorBlockSolid, CGameCtnEditor)

    CGameCtnEditorBlockSolid() = default;
    explicit CGameCtnEditorBlockSolid(CGameCtnEditorBlockSolidParameters& parameters) : Parameters(&parameters) {}

    void InitEditor(CGameCtnApp& app) override;
    void UninitEditor() override;
    void Suspend() override;
    void Resume() override;
    CMwRoutineOf<EEditorStatus> RunEditor() override; // without a solid it ends at once
    bool OnInputEvent(const SInputValue& event) override;
    void ReleaseInputs() override;
    void DrawHelpers(const SEditorHelperDrawContext& context) override;

    const CMwNodRef<CGameCtnEditorBlockSolidParameters> Parameters;
    CMwNodRef<CGameEditorModel> EditorModel; // null: there is nothing to edit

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
    CMwNodRef<CSystemFid> m_File; // that it was saved in; nobody else has it
    bool m_IsIsolated = false;    // all but the mesh is hidden
};
