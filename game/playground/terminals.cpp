/*
 * Builds one terminal per screen rectangle and takes them all apart again. The first terminal
 * borrows the application's camera, while the others get a camera and a listener of their own,
 * which DestroyGameTerminals has to unregister. What must outlast the terminals is copied out
 * there: the spectator choice goes to g_LastSpectatorChoice, from which the next
 * CreateGameTerminals fills the first screen, and the wanted camera types go to the flow.
 */
#include "game/playground/terminals.h"

#include "audio/port.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/playground/playground.h"
#include "game/scene/game_scene.h"
#include "hms/view/camera_rect.h"
#include "hms/view/viewport.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/listener.h"
#include "scene/scene3d.h"
#include "system/config/config.h"

std::optional<float> GetViewDistanceInSquares(const CSystemConfigDisplay& display, u32 vertexCount)
{
    enum { Off, Automatic };
    if (display.ZClip == Off) return {};
    if (display.ZClip != Automatic) return float(display.ZClipNbBlock);
    constexpr float kFarthest = 30;
    constexpr struct {
        float Squares;
        // On maps with up to `Few` vertices, the view has no limit. With more vertices it gets shorter, and from `Many`
        // on, it ends after `Squares` squares of the map.
        u32 Few, Many;
    } kLevels[] = { { 8, 5000, 50000 }, { 12, 10000, 100000 }, { 16, 20000, 200000 } };
    const auto& [squares, few, many] = kLevels[std::min(display.ZClipAuto, 2u)];
    // This test has to come before the formula below, where `many - vertexCount` is unsigned and
    // would wrap around.
    if (vertexCount >= many) return squares;
    if (vertexCount <= few) return {};
    // With level 0 and 25000 vertices, this gives 8 + 22 * 25000 / 50000 = 19 squares. The result
    // nears `squares` as the count nears `many`.
    return squares + (kFarthest - squares) * float(many - vertexCount) / float(many);
}

static void ApplyViewDistance(const CGameCtnApp& app, CHmsCamera& camera)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    // Without a map, its collection or a configuration, the camera keeps the limit that it has.
    // For further screens, that is the one copied from the first camera.
    if (!map || !app.Config || !map->Collection) return;
    const auto squares = GetViewDistanceInSquares(app.Config->ActiveDisplay(), map->VertexCount);
    camera.ZClipEnable = squares.has_value();
    if (squares) camera.ZClipValue = *squares * map->Collection->SquareSize;
}

// Makes the camera of a further screen, placed where the map's camera is. The caller has to make
// sure that app.GameCamera exists. Each registration here, with the audio port, the viewport and
// the scene, is undone in DestroyGameTerminals.
static CMwNodRef<CGameCamera> AddCamera(const CGameCtnApp& app)
{
    const CMwNodRef<CGameCamera> camera = new CGameCamera;
    CSceneCamera& view = *camera->SceneCamera;
    const CMwNodRef<CSceneListener> listener = new CSceneListener;
    if (app.AudioPort) app.AudioPort->AddHmsListener(&listener->GetHmsListener());
    view.Listener = listener;
    if (app.Viewport) view.SetViewport(app.Viewport.Get());
    if (app.GameScene && app.GameScene->GetScene()) {
        app.GameScene->GetScene()->AddObject(view, { app.GameCamera->SceneCamera->GetLocation() });
        view.SetIsActive(true);
    }
    return camera;
}

void CreateGameTerminals(CGamePlayground& playground, const SPlayScreens& layout)
{
    const CGameCtnApp& app = *playground.App;
    for (const GmRect& rect : GetScreenRects(layout)) {
        const CMwNodRef<CGameTerminal> terminal = playground.NewGameTerminal();
        // Relies on the terminal being added to the list only at the end of each pass.
        const bool isFirst = playground.GameTerminals.empty();
        if (app.GameCamera) {
            terminal->GameCamera = isFirst ? app.GameCamera : AddCamera(app);
            const CHmsCamera& first = app.GameCamera->SceneCamera->GetHmsCamera();
            CHmsCamera& camera = terminal->GameCamera->SceneCamera->GetHmsCamera();
            if (!isFirst) {
                camera.SetFarZ(first.GetFarZ());
                camera.SetNearZ(first.GetNearZ());
                camera.ZClipEnable = first.ZClipEnable;
                camera.ZClipValue = first.ZClipValue;
            }
            camera.PickEnable = false;
            SetDrawRect(camera, rect);
            ApplyViewDistance(app, camera);
        }
        // NewGameTerminal may already have supplied a camera set, which is then kept.
        if (!terminal->CameraSet)
            terminal->SetCameraSet(CMwNodRef<CGamePlayerCameraSet>(new CGamePlayerCameraSet).Get());
        terminal->CameraSet->GameScene = app.GameScene;
        playground.GameTerminals.push_back(terminal);
    }
    // Needs at least one terminal, so the layout must yield at least one rectangle.
    CGameTerminal& first = *playground.GameTerminals[0];
    first.SpectatorCameraType = g_LastSpectatorChoice.Camera;
    first.SpectatorCameraTarget = g_LastSpectatorChoice.TargetMode;
    first.SpectatorTargetLogin = g_LastSpectatorChoice.Login;
}

void DestroyGameTerminals(CGamePlayground& playground)
{
    // The playground's list is empty from here on, while the local copy keeps the terminals alive
    // until the end. A second call finds nothing and leaves the remembered choice alone.
    const auto terminals = std::exchange(playground.GameTerminals, {});
    if (terminals.empty()) return;
    const CGameTerminal& first = *terminals[0];
    g_LastSpectatorChoice = { first.SpectatorCameraType, first.SpectatorCameraTarget, first.SpectatorTargetLogin };
    const CGameCtnApp* const app = playground.App;
    if (app) app->Flow->ChosenCameraTypes.clear();
    for (const auto& terminal : terminals) {
        // Adds one entry per terminal in screen order, read before the player and the camera set
        // are detached.
        if (app) app->Flow->ChosenCameraTypes.push_back(terminal->GetWantedCameraTypes());
        terminal->SetControlledPlayer(nullptr);
        if (terminal->CameraSet) terminal->CameraSet->Shutdown();
        terminal->SetCameraSet(nullptr);
        const CMwNodRef<CGameCamera> camera = std::exchange(terminal->GameCamera, {});
        if (!camera) continue;
        CSceneCamera& view = *camera->SceneCamera;
        SetDrawRect(view.GetHmsCamera(), kWholeScreen);
        view.GetHmsCamera().ZClipEnable = false;
        // The first terminal's camera is that of the map, and stays in the scene. An editor may go on with it, and has
        // to find what is under the mouse.
        view.GetHmsCamera().PickEnable = true;
        // The steps below undo AddCamera, which the first terminal's camera never went through.
        if (terminal == terminals[0]) continue;
        if (app && app->AudioPort) app->AudioPort->RemoveHmsListener(&view.Listener->GetHmsListener());
        view.SetViewport(nullptr);
        view.RemoveFromScene();
    }
}
