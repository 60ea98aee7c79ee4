#include "game/application/media_context.h"

#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/media_context.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/scene_objects.h"
#include "game/menus/dialogs.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "plug/sound/audio_balance.h"
#include "scene/scene3d.h"

CMwNodRef<CGameCtnMediaContext> CreateMediaContext(CGameCtnApp& app, CGameScene* scene, CGameCamera* camera)
{
    const CMwNodRef<CGameCtnMediaContext> context = new CGameCtnMediaContext;
    context->InputPort = app.InputPort;
    context->Viewport = app.Viewport;
    context->AudioPort = app.AudioPort;
    context->GameScene = scene ? scene : app.GameScene;
    context->Camera = camera ? camera : app.GameCamera;
    context->Dialogs = app.BasicDialogs.Get();
    context->App = &app;
    const CGameCtnChallenge* const map = app.GetChallenge();
    if (map) {
        context->Grid = g_GameCtnGrid;
        context->MapSize = map->Size;
    }
    if (map && map->Decoration) {
        if (map->Decoration->DecoAudio) context->AudioBalance = map->Decoration->DecoAudio->AudioBalance_Replay;
    } else if (app.Resources)
        context->AudioBalance = app.Resources->AudioBalance_Menus;
    return context;
}
