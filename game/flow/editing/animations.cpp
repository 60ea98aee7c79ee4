/*
 * Opens the animation editor on the default map of the title, or in a bare scene with a camera.
 * The map is loaded first, and only then does a scope object close the dialogs and menus and stop
 * the music. After that the map is started or the empty scene is built, and the switcher gets the
 * editor before its routine runs. When the routine ends, the scope object unloads the map and
 * destroys the scene.
 */
#include "game/application/ctn_app.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_start.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/cameras/game_camera.h"
#include "game/flow/editing/next_editor.h"
#include "game/map/document/challenge.h"
#include "game/menus/dialogs.h"
#include "game/scene/game_scene.h"
#include "game/titles/title.h"
#include "hms/physics/coll_zone.h"
#include "hms/view/viewport.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"

// Creates the empty scene in which the character stands if there is no map.
static void CreateEmptyScene(CGameCtnApp& app)
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    scene->ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>);
    app.GameCamera = new CGameCamera;
    CSceneCamera& view = *app.GameCamera->SceneCamera;
    if (app.Viewport) view.SetViewport(app.Viewport.Get());
    scene->AddObject(view);
    view.SetIsActive(true);
    app.GameScene = new CGameScene;
    app.GameScene->Setup(scene.Get(), app.GameCamera.Get(), app.Viewport);
}

namespace {

class CAnimationEditing {
public:
    explicit CAnimationEditing(CGameCtnApp& app) : m_App(app)
    {
        app.BasicDialogs->CloseAllDialogs();
        app.CloseMenus();
        app.Sounds->StopMenuMusic();
    }
    CAnimationEditing(const CAnimationEditing&) = delete;
    ~CAnimationEditing()
    {
        m_App.UnloadChallenge();
        m_App.DestroyChallengeScene();
    }

private:
    CGameCtnApp& m_App;
};

} // namespace

// Runs the animation editor until the player leaves it, on the map that the title has for it, or in an empty scene.
CMwRoutine OpenAnimationEditor(CGameCtnApp& app)
{
    if (!app.Switcher) co_return;
    const CMwNodRef<CGameDrovaTitle> title = app.Game.Title.Get();
    const CMwNodRef<CSystemFid> file = title ? title->AnimEditor_DefaultChallengeFid.Fid : nullptr;
    const CMwNodRef<CGameCtnChallenge> map = file ? co_await LoadChallenge(app, file) : nullptr;
    // This is declared before the editor, so it is destroyed after it: the routine lets go of its
    // editor first, and then the map and the scene go.
    const CAnimationEditing editing(app);
    if (map) co_await StartChallengeMinimal(app, map, true);
    // The test is for the scene and not for the map, so a map that was started without getting a
    // scene also leads to the empty one.
    if (!app.GameScene) CreateEmptyScene(app);
    const CGameCtnChallenge* const shown = app.GetChallenge();
    const CMwNodRef<CGameEditorAnim> editor = new CGameEditorAnim({ .AnimFile = shown ? shown->AnimLibrary : nullptr });
    app.Switcher->SetEditor(editor.Get());
    app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
    co_await editor->RunEditor();
}
