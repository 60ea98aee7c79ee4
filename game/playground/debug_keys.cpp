/*
 * Turns a key pressed together with LControl into one debug action. OnDebugKey checks that the
 * objects the actions rely on exist, looks the key up in kKeys, and runs the function found there
 * on a fresh SInside. The actions keep no state of their own: they change switches in the scene,
 * the viewport, the audio port or global settings, so a change outlasts the key press. Most then
 * tell the player the new state through the interface.
 */
#include "game/playground/debug_keys.h"

#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/map/decoration/decoration.h"
#include "game/map/decoration/mood.h"
#include "game/map/document/challenge.h"
#include "game/playground/interface.h"
#include "game/playground/playground.h"
#include "game/scene/game_scene.h"
#include "hms/lightmap/light_map.h"
#include "hms/view/viewport.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/file/bitmap.h"
#include "scene/characters/helper_mgr_char_phy.h"
#include "scene/decals/decals_manager.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/effects/depth/edge_blender.h"
#include "scene/effects/fx_nod.h"
#include "scene/helpers/helper_mgr_collision.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "scene/vehicles/debug/helper_mgr_phy_vehicle.h"

#include <algorithm>

namespace {

// What the debug keys look into. There must be a scene, a viewport and an audio port.
struct SInside {
    explicit SInside(CGamePlayground& playground)
        : Playground(playground), App(*playground.App), Scene(*App.GameScene->GetScene()), Port(*App.AudioPort)
    {
    }

    // Without an interface the text is dropped, but the action that calls this still takes effect.
    void Say(const CFastString& text) const
    {
        if (CGamePlaygroundInterface* const interface = Playground.GetInterface())
            interface->ShowMessage(FromUtf8(text));
    }
    void SaySwitch(const char* what, bool isOn) const { Say(CFastString(what) + (isOn ? " On" : " Off")); }
    // Returns null without a map or a decoration, so callers must check. GetOrLoad may have to
    // load the light map first.
    CHmsLightMap* GetLightMap() const
    {
        CGameCtnChallenge* const map = App.GetChallenge();
        return map && map->Decoration ? map->Decoration->DecoMood->HmsLightMap.GetOrLoad() : nullptr;
    }

    CGamePlayground& Playground;
    CGameCtnApp& App;
    CScene3d& Scene;
    CAudioPort& Port;
};

// Managers of the scene whose state can be drawn over it. The numbers are their places in CSceneHelpers.
enum EHelper : u32 { Collision, CharPhy, Anim = 3, Particle, PhyVehicle, BulletPhy = 8, TrafficPhy = 10, Body };
// Changes the switch without a message, as the drawing itself shows the result.
template <u32 Helper> void Flip(SInside& inside)
{
    bool& isOn = inside.Scene.Helpers.Switches[Helper];
    isOn = !isOn;
}

// Switches a helper on. Further calls show its next views, and the call after the last view switches it off.
template <u32 Helper, class View> void StepViews(SInside& inside)
{
    // The cast is unchecked, so View must be the class of the manager at place Helper. Without a
    // manager, the key simply turns the switch on and off.
    auto* const view = static_cast<View*>(inside.Scene.Helpers.Managers[Helper].Get());
    if (!view || !view->NextMode()) Flip<Helper>(inside);
}

// Each of the two helpers steps through its own views, so they switch off together only if they
// have equally many.
void StepBodies(SInside& inside)
{
    StepViews<PhyVehicle, CSceneHelperMgrPhyVehicle>(inside);
    StepViews<CharPhy, CSceneHelperMgrCharPhy>(inside);
}

void FlipEdgeBlender(SInside& inside)
{
    CSceneFxNod* nod = nullptr;
    if (!inside.Scene.GetSceneFx(ClassIdOf<CSceneFxEdgeBlender>, &nod) || !nod) return;
    // The message reads the state back from the effect instead of assuming that the change was
    // accepted.
    nod->SetIsActive(!nod->GetIsActive());
    inside.SaySwitch("Edge blender", nod->GetIsActive());
}

void FlipDecals(SInside& inside)
{
    auto* const decals = inside.Scene.GetManager<CSceneDecalsManager>();
    if (!decals) return;
    decals->EdShowHide();
    inside.SaySwitch("Decals_3d", decals->GetIsVisible());
}

void FlipDecals2d(SInside& inside)
{
    bool& areDrawn = inside.App.Viewport->AreDecals2dDrawn;
    areDrawn = !areDrawn;
    inside.SaySwitch("Decals_2d", areDrawn);
}

void FlipAmbientOcc(SInside& inside)
{
    using enum CHmsViewport::EAmbientOcc;
    CHmsViewport& viewport = *inside.App.Viewport;
    if (!viewport.HmsAmbientOcc) return;
    // Any mode other than On becomes On, so the first press always leads to a known state.
    viewport.AmbientOcc = viewport.AmbientOcc == On ? Off : On;
    inside.SaySwitch("SSAO", viewport.AmbientOcc == On);
}

void StepFilmCurve(SInside& inside)
{
    constexpr const char* kNames[] = { "Disable", "Preset1", "Preset2", "Preset3" };
    // The setting is static, so the choice is kept even if this scene has no tone mapping effect
    // to pass it to. After the last curve it wraps: (3 + 1) % 4 = 0, which is "Disable".
    u32& curve = CSceneFxToneMapping::s_Settings.FilmCurve;
    curve = (curve + 1) % std::size(kNames);
    if (auto* const toneMapping =
            static_cast<CSceneFxToneMapping*>(inside.Scene.GetSceneFx(ClassIdOf<CSceneFxToneMapping>)))
        toneMapping->SelectFilmCurve(curve);
    inside.Say(CFastString("ToneMapping FilmCurve = ") + kNames[curve]);
}

void FlipExposure(SInside& inside)
{
    // OnDebugKey does not check the camera, so it is checked here.
    if (!inside.App.GameCamera) return;
    bool& isAutomatic = inside.App.GameCamera->SceneCamera->GetHmsCamera().Exposure.IsAutomatic;
    isAutomatic = !isAutomatic;
    inside.Say(isAutomatic ? "AutoExposure : on" : "AutoExposure : off");
}

void SayLightMap(SInside& inside)
{
    const CHmsLightMap* const lightMap = inside.GetLightMap();
    if (!lightMap) return;
    const auto& [label, formats, size] = lightMap->DescribeCache();
    for (const CFastString& line : { label, formats, size }) inside.Say(line);
}

void FlipLightMapsOnly(SInside& inside)
{
    constexpr u32 kLightMaps = 10;
    // Must be read before the mode changes. From any other mode, say 3, the key goes to 10, and
    // the next press goes to 0, not back to 3.
    const bool isOn = g_BitmapDebugMode != kLightMaps;
    SetBitmapDebugMode(isOn ? kLightMaps : 0);
    isOn ? SayLightMap(inside) : inside.Say("Diffuse lighting");
}

template <bool IsBack> void StepLightMapView(SInside& inside)
{
    CHmsLightMap* const lightMap = inside.GetLightMap();
    if (!lightMap) return;
    const s32 step = IsBack ? -1 : 1;
    // LShift is held in addition to LControl, and selects the other set of views.
    if (inside.App.InputPort->IsKeyDown(SInputKey("LSHIFT")))
        lightMap->StepDebugViewAlt(step);
    else
        lightMap->StepDebugView(step);
    SayLightMap(inside);
}

// Shows the light as it was after one more bounce. After the last bounce, shows all light again.
void StepBounce(SInside& inside)
{
    CHmsLightMap* const lightMap = inside.GetLightMap();
    if (!lightMap) return;
    // No value means that all light is shown, so the first press shows bounce 0, the next one
    // bounce 1, and so on.
    const std::optional<u32> former = lightMap->GetShownBounceCount();
    lightMap->ShowBounce(former ? *former + 1 : 0);
    // Asked again because ShowBounce decides whether that bounce exists. Past the last one there
    // is no value, and the message says Off.
    const std::optional<u32> shown = lightMap->GetShownBounceCount();
    inside.Say(shown ? Format("Debug bounce n°%u", *shown) : "Debug bounce Off");
}

void Reload(SInside& inside)
{
    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    // Lag is allowed just while the reload runs. Afterwards it is forbidden, whatever the flag was
    // before.
    core.IsLagForbidden = false;
    inside.Playground.OnReloadKey();
    core.IsLagForbidden = true;
}

// The sound switcher lets sound designers try other recordings for a sound while they play. Each recording that they
// try is written over the sound's file.

void ShowVariant(const SInside& inside)
{
    const CPlugFileSnd* const sound = inside.Port.GetEditedSnd();
    const CSystemFid* const variant = inside.Port.GetCurVariant();
    // The edited sound, its file or the variant may be missing. Their line is then empty, so the
    // other lines keep their places.
    const auto nameOf = [](const CSystemFid* fid) { return fid ? fid->FileName : CFastStringInt(); };
    if (CGamePlaygroundInterface* const interface = inside.Playground.GetInterface())
        interface->ShowMusicLines({ nameOf(sound ? sound->Fid : nullptr), u"(sound switcher)", nameOf(variant) });
}

void FlipSwitcher(SInside& inside)
{
    // The number of edited sounds also tells whether the switcher is on. If starting it finds no
    // sounds, the next press starts it again.
    if (inside.Port.GetEditedCount() != 0) {
        inside.Port.AudioEditor_Stop();
        if (inside.Playground.GetInterface()) inside.Playground.GetInterface()->HideMusicLines();
        return;
    }
    inside.Port.AudioEditor_Start();
    ShowVariant(inside);
}

template <s32 Step> void StepSound(SInside& inside)
{
    const u32 count = inside.Port.GetEditedCount();
    // Also keeps the remainder below from dividing by zero.
    if (count == 0) return;
    // Adding count keeps a step back from index 0 above zero. With 5 sounds, 0 + 5 - 1 = 4 is the
    // last one, and from there 4 + 5 + 1 = 10 gives 0 again.
    inside.Port.AudioEditor_EditedIndex = (inside.Port.AudioEditor_EditedIndex + count + u32(Step)) % count;
    ShowVariant(inside);
}

// Takes the audio port's method as a template argument, so that each instance is a plain function
// that fits into kKeys. The names are shown after the action, because it may change the variant.
template <auto Action> void EditSound(SInside& inside)
{
    (inside.Port.*Action)();
    ShowVariant(inside);
}

void Mute(SInside& inside)
{
    constexpr u32 kMs = 3000;
    inside.Port.Solo(kMs);
}

// The search takes the first match, so a second entry for the same key would never run.
constexpr struct {
    SInputKey Key;
    void (*Run)(SInside&);
} kKeys[] = {
    { "1", FlipEdgeBlender },
    { "2", FlipDecals2d },
    { "3", FlipDecals },
    { "4", StepBodies },
    { "5", Flip<Particle> },
    { "6", FlipAmbientOcc },
    { "7", Flip<Anim> },
    { "8", Flip<TrafficPhy> },
    { "9", Flip<BulletPhy> },
    { "ABNT_C1", StepViews<Collision, CSceneHelperMgrCollision> }, // the key 0, by the input port's name for it
    { "CAPITAL", Flip<Body> },
    { "B", StepBounce },
    { "C", StepFilmCurve },
    { "E", FlipExposure },
    { "F9", Mute },
    { "END", StepSound<1> },
    { "HOME", StepSound<-1> },
    { "NEXT", EditSound<&CAudioPort::AudioEditor_NextVariant> },
    { "PRIOR", EditSound<&CAudioPort::AudioEditor_PrevVariant> },
    { "DELETE", EditSound<&CAudioPort::AudioEditor_DeleteVariant> },
    { "INSERT", FlipSwitcher },
    { "L", FlipLightMapsOnly },
    { "M", SayLightMap },
    { "O", StepLightMapView<true> },
    { "P", StepLightMapView<false> },
    { "R", Reload },
};

} // namespace

bool OnDebugKey(CGamePlayground& playground, const SInputValue& event)
{
    const CGameCtnApp& app = *playground.App;
    if (event.Input != Input("_TextChar") || !app.InputPort || !app.InputPort->IsKeyDown(SInputKey("LCONTROL")))
        return false;
    // SInside dereferences all of these without checks, so this must come before it is built.
    if (!app.Viewport || !app.AudioPort || !app.GameScene || !app.GameScene->GetScene()) return false;
    // The key is in the upper 16 bits of the value: 0x00130000 gives 0x13.
    const u32 key = event.Value >> 16;
    // S is not in kKeys, so the function still returns false after the script key has run, and
    // other code may use the event as well.
    if (key == SInputKey("S") && playground.IsScriptKeyEnabled) playground.OnScriptKey();
    const auto found = std::ranges::find(kKeys, key, [](const auto& each) { return u32(each.Key); });
    if (found == std::end(kKeys)) return false;
    SInside inside(playground);
    found->Run(inside);
    // The key counts as used even if its action found nothing to change, such as a scene without
    // decals.
    return true;
}
