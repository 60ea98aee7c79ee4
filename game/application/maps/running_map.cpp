#include "game/application/maps/running_map.h"

#include "game/application/ctn_app.h"
#include "game/clips/clip_viewer.h"
#include "game/map/document/challenge.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/profile.h"
#include "game/scene/game_scene.h"
#include "scene/scene3d.h"
#include "script/traits/containers.h"

CRunningMap::CRunningMap(CGameCtnApp& app, CGameCtnChallenge& map) : Map(&map), m_App(app)
{
    const SGameCtnMapOverrides overrides = app.MapOverrides ? *app.MapOverrides : SGameCtnMapOverrides();
    if (!map.Grid) map.InitChallenge(overrides, true); // else it is to be edited: SetChallengeToEdit
    BindVariables();
    app.Game.Map = &map;
}

// The map is then what its file would hold, and may be started again.
CRunningMap::~CRunningMap()
{
    if (const auto viewer = std::exchange(m_App.ClipViewer, {})) viewer->Release(); // it plays in the scene
    if (m_App.GameScene) m_App.DestroyChallengeScene();
    ReleaseVariables();
    m_App.Game.Map = {};
    Map->ClearBlocks(false);
}

void CRunningMap::BindVariables()
{
    const CGamePlayerProfile* const profile = m_App.Game.Profile.Get();
    if (!profile) return;
    const auto* const ofTitle = profile->ScriptPersistentTraits.Get();
    m_PlayerVariables = ofTitle && ofTitle->ScriptPersistentTraits ? ofTitle->ScriptPersistentTraits
                                                                   : profile->ScriptPersistentTraits_NoTitle;
    m_Id = Map->Identifier.Id.GetText();
    if (m_PlayerVariables) Map->GetScriptTraits()->Persistent = &m_PlayerVariables->GetContainer(m_Id);
}

// They follow the map when it was saved as another one, and are gone with one that has no id.
void CRunningMap::ReleaseVariables()
{
    CScriptTraitStorage* const variables = std::exchange(Map->GetScriptTraits()->Persistent, nullptr);
    if (!variables || !m_PlayerVariables) return;
    const CFastString id = Map->Identifier.Id.GetText();
    if (Map->Identifier.Id.IsAssigned() && id == m_Id) return;
    if (Map->Identifier.Id.IsAssigned()) m_PlayerVariables->GetContainer(id).CopyFrom(*variables);
    variables->Clear();
}
