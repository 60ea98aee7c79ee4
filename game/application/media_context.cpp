/*
 * Gathers what clips need from the application: ports, scene, camera, map size and audio balance.
 * Both the playing of a clip in the scene and the editor's context start from CreateMediaContext,
 * so a change there affects both. The list of block classes is made separately, from the class
 * registry.
 */
#include "game/application/media_context.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/application/player_cameras.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/block.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/tracker_context.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/scene_objects.h"
#include "game/menus/dialogs.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "plug/sound/audio_balance.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

CMwNodRef<CGameCtnMediaContext> CreateMediaContext(CGameCtnApp& app, CGameScene* scene, CGameCamera* camera)
{
    const CMwNodRef<CGameCtnMediaContext> context = new CGameCtnMediaContext;
    context->InputPort = app.InputPort;
    context->Viewport = app.Viewport;
    context->AudioPort = app.AudioPort;
    // Scene and camera are replaced independently: a caller that gives only a scene still gets the
    // application's camera. The players' camera set is added only for the application's own scene.
    context->GameScene = scene ? scene : app.GameScene;
    context->Camera = camera ? camera : app.GameCamera;
    if (!scene) context->CameraSet = GetPlayerCamerasForClips(app);
    context->Dialogs = app.BasicDialogs.Get();
    context->App = &app;
    const CGameCtnChallenge* const map = app.GetChallenge();
    if (map) {
        context->Grid = g_CellGeometry;
        context->MapSize = map->Size;
    }
    if (map && map->Decoration) {
        // A decoration without sounds of its own leaves the balance unset here. It does not fall
        // back to that of the menus, which is for the case without a map or decoration.
        if (map->Decoration->DecoAudio) context->AudioBalance = map->Decoration->DecoAudio->AudioBalance_Replay;
    } else if (app.Resources)
        context->AudioBalance = app.Resources->AudioBalance_Menus;
    return context;
}

void PlayClipInScene(CGameCtnApp& app, const CMwNodRef<CGameCtnMediaClip>& clip)
{
    const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
    app.ClipViewer = viewer;
    // Without a clip, the copy stays null, and the viewer is still set up and started.
    const CMwNodRef<CGameCtnMediaClip> copy = clip ? CloneNodViaArchive(*clip) : nullptr;
    viewer->Init(CreateMediaContext(app).Get(), copy.Get(), nullptr, true);
    viewer->DoInputs = false;
    viewer->InputMode = CGameCtnMediaClipViewer::EInputMode::AnyExits;
    viewer->Start(1);
}

std::vector<u32> ListMediaBlockClassIds(u32 clipKind, u32 clipGroup)
{
    std::vector<u32> classIds;
    // Both numbers have to match for the time block: 5 and 4 include it, 5 and 3 leave it out.
    for (const CMwClassInfo* info : CollectCreatableClasses(CGameCtnMediaBlock::ClassInfo))
        if (info->ClassId != ClassIdOf<CGameCtnMediaBlockTime> || (clipKind == 5 && clipGroup == 4))
            classIds.push_back(info->ClassId);
    return classIds;
}

CMwNodRef<CGameCtnZizuzUzevedaContext> CreateZizuzUzevedaContext(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnZizuzUzevedaContext> context = new CGameCtnZizuzUzevedaContext;
    context->MediaContext = CreateMediaContext(app);
    context->Map = app.GetChallenge();
    // This pair stands for clips outside maps, so the editor also offers the time block.
    context->BlockKinds = ListMediaBlockClassIds(5, 4);
    // Without a profile, the video parameters keep the values that the new context has.
    if (CGamePlayerProfile* const profile = app.Game.Profile.Get())
        context->DefaultVideoParams = profile->GetGameSettings().ShootParamsVideo;
    return context;
}
