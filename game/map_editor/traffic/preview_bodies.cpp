/*
 * Puts the walking bodies of a map into the editor's scene and takes them out again. Create first
 * makes sure that the physics has characters with a usable preset, then hands the preset's model,
 * the map's graph and the spots of the stage to the body manager. The destructor goes the opposite
 * way: bodies first, then the characters they depend on.
 */
#include "game/map_editor/traffic/preview_bodies.h"

#include "core/log.h"
#include "game/map/document/challenge.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "hms/physics/coll_zone.h"
#include "plug/anim/anim_file.h"
#include "plug/character/char_phy_model.h"
#include "scene/bullets/mgr_bullet_phy.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/characters/mgr_char_phy.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "system/archive_nod.h"
#include "system/engine.h"

static CMwNodRef<CMwRefBuffer> LoadLibrary()
{
    const CSystemEngine* const system = CSystemEngine::s_Instance;
    CSystemFid* const file =
        system ? system->GetFidByPath(u":data:\\Projects\\Borrakvist\\CharParams\\CharPhyModelLibrary.RefBuffer.Kvz")
               : nullptr;
    return file ? LoadNodRefFromFid<CMwRefBuffer>(*file) : nullptr;
}

// Returns the present preset of the characters, or null if it is missing or has no model.
static const SCharPhyPreset* SetUpCharacters(CScenePhy& physics)
{
    // An existing manager is reused, and the library is only read while there are no presets.
    if (!physics.MgrCharPhy) physics.CreateManager(ClassIdOf<CSceneMgrCharPhy>);
    CSceneMgrCharPhy& characters = *physics.MgrCharPhy;
    if (characters.Presets.empty())
        if (const CMwNodRef<CMwRefBuffer> library = LoadLibrary())
            characters.Init({ .Library = library.Get(),
                              .CollZone = physics.MgrCollision.Get(),
                              .Collision = { .UnusedWords = { 8, 1 },
                                             .GroupA = SHmsCollItem::Actor,
                                             .GroupB = SHmsCollItem::ActorProxy },
                              .StepMs = CPreviewBodies::kStepMs });
    // The index may lie outside the list: without a library the list can be empty, and then even
    // index 0 gives null.
    const size_t current = characters.CurrentPreset;
    const SCharPhyPreset* const preset = current < characters.Presets.size() ? &characters.Presets[current] : nullptr;
    return preset && preset->Model ? preset : nullptr;
}

CPreviewBodies::CPreviewBodies(CGameScene& scene)
    : Spots(scene.Stage ? scene.Stage->GetCharacterSpots() : CFastBuffer<SPlugAnimPhasedClipRef>()),
      m_Scene(scene.GetScene())
{
}

std::unique_ptr<CPreviewBodies> CPreviewBodies::Create(CGameScene& scene, const CGameCtnChallenge& map)
{
    CScenePhy* const physics = scene.GetScene() ? scene.GetScene()->ScenePhy.Get() : nullptr;
    // Both managers are given the collision zone, so this is checked before anything is created.
    if (!physics || !physics->MgrCollision) return {};
    const SCharPhyPreset* const preset = SetUpCharacters(*physics);
    if (!preset) return Log("[Bodies] There is no library of characters"), nullptr;
    std::unique_ptr<CPreviewBodies> bodies(new CPreviewBodies(scene));
    bodies->Shape = preset->MoveShape;
    bodies->m_Manager = scene.GetScene()->GetManager<CSceneMgrBody>();
    // A manager that is already in the scene is used without another Init, so it does not receive
    // this map's graph or these spots. It is still deleted together with this object.
    if (bodies->m_Manager) return bodies;
    bodies->m_Manager.SetNod(scene.GetScene()->CreateManager(ClassIdOf<CSceneMgrBody>));
    // The visual parameters are held by a temporary, which lives until Init returns.
    bodies->m_Manager->Init({ .BulletMgr = physics->MgrBulletPhy.Get(),
                              .CollZone = physics->MgrCollision.Get(),
                              .PhyModel = preset->Model.Get(),
                              .VisParams = CSceneBodyVisParams::LoadFromGameData(*scene.GetScene()).Get(),
                              .Graph = map.Traffic.BodyGraph.Get(),
                              .AnimFile = physics->AnimFile.Get(),
                              .Spots = bodies->Spots });
    return bodies;
}

CPreviewBodies::~CPreviewBodies()
{
    if (!m_Manager) return;
    // The bodies have to stop while their manager exists. The characters are shut down last,
    // because the manager was set up with the model of one of their presets.
    m_Manager->StopBodies();
    m_Scene->DeleteManager(ClassIdOf<CSceneMgrBody>);
    if (m_Scene->ScenePhy && m_Scene->ScenePhy->MgrCharPhy) m_Scene->ScenePhy->MgrCharPhy->Shutdown();
}

// Needs a manager, which each object returned by Create has.
CPlugBodyGraph* CPreviewBodies::GetGraph() const { return m_Manager->GetGraph(); }
