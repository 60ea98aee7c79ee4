/*
 * Opens and closes the particle editor of the map editor. Starting creates the node with the
 * switches, gives it a layer for decals and lets a free camera fly, and stopping takes these back
 * in turn. PrecalcParticleEditor itself tells whether the mode is open, so a second start or a
 * stop without a start does nothing.
 */
#include "game/map_editor/decals/precalc_particles.h"

#include "game/cameras/free_camera.h"
#include "game/map_editor/decals/flying_camera.h"
#include "game/map_editor/editor_common.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "scene/decals/decals_manager.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnEditChallengePrecalcParticles) = {
    .ClassId = 0x03119000,
    .Factory = MwNew<CGameCtnEditChallengePrecalcParticles>,
    .Members = {
        FIELD(ShowHelpers),
        ACTION(ResetSimulation),
        ACTION(Simulate),
        FIELD(StepByStep),
        ACTION(GenerateDecalsFromCurState),
        ACTION(GenerateDecalsFromScratch),
    },
};
// clang-format on

CGameCtnEditChallengePrecalcParticles::CGameCtnEditChallengePrecalcParticles() = default;
// Defined here because the header only declares SDecalLayer, and deleting the layer needs the
// complete type.
CGameCtnEditChallengePrecalcParticles::~CGameCtnEditChallengePrecalcParticles() = default;

void CGameCtnEditChallengePrecalcParticles::Enter(CGameScene& scene)
{
    ShowHelpers = StepByStep = true;
    ResetSimulation();
    auto* const decals = scene.GetScene() ? scene.GetScene()->GetManager<CSceneDecalsManager>() : nullptr;
    // Without a decals manager there is no layer, and the code that uses it has to check for that.
    m_Decals = decals ? decals->CreateLayer(0) : nullptr;
    if (CHmsCollZone* const collision = scene.GetMgrCollision()) collision->UpdateAll();
}

void CGameCtnEditChallengePrecalcParticles::Leave() { m_Decals = nullptr; }

void CGameCtnEditChallengePrecalcParticles::GenerateDecalsFromCurState()
{
    if (m_Decals) m_Decals->ClearBitmapDecals();
}

void StartPrecalcParticles(CGameCtnEditorCommon& editor)
{
    if (!editor.GameScene || editor.PrecalcParticleEditor) return;
    editor.PrecalcParticleEditor = new CGameCtnEditChallengePrecalcParticles;
    editor.PrecalcParticleEditor->Enter(*editor.GameScene);
    StartFlying(editor, editor.FreeCameraControl);
}

void StopPrecalcParticles(CGameCtnEditorCommon& editor)
{
    if (!editor.PrecalcParticleEditor) return;
    // Releases the layer right away, whoever else may still hold the node.
    editor.PrecalcParticleEditor->Leave();
    editor.PrecalcParticleEditor = nullptr;
    // The control is still needed to stop the flight, so it is cleared afterwards.
    StopFlying(editor, editor.FreeCameraControl);
    editor.FreeCameraControl = nullptr;
}
