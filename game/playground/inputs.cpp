// What keys do in every game, beside driving and walking.
#include "audio/port.h"
#include "control/style/style_sheet.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/map/document/challenge.h"
#include "game/play_actions.h"
#include "game/players/terminal.h"
#include "game/playground/analyzer.h"
#include "game/playground/debug_keys.h"
#include "game/playground/interface.h"
#include "game/playground/playground.h"
#include "game/resources.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/tools/votes.h"
#include "hms/view/viewport.h"
#include "input/keys.h"
#include "input/port.h"
#include "scene/pocs/camera.h"
#include "system/engine.h"

#include <algorithm>

bool CGamePlayground::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    const CMwNodRef<CGamePlaygroundInterface> interface = GetInterface();
    if (interface && interface->OnInputEvent(event)) return true;
    if (event.Value == 0 || !App) return false;
    const SInputDesc* const pageKeys[] = { Input("_F5"), Input("_F6"), Input("_F7"), Input("_F8") };
    if (const auto key = std::ranges::find(pageKeys, event.Input); key != std::end(pageKeys))
        return interface && interface->PressActionKey(s32(key - pageKeys) + 1);
    if (event.Input == GetCommonPlayAction("Menu"))
        OnMenuAction();
    else if (event.Input == GetCommonPlayAction("Save Screenshot"))
        SaveScreenshot();
    else if (event.Input == GetCommonPlayAction("Analyser"))
        StepAnalyzerMode();
    else if (event.Input == GetCommonPlayAction("Show/Hide interface") && interface)
        interface->StepDisplayMode();
    else if (event.Input == GetCommonPlayAction("Show/hide names") && interface)
        interface->ToggleNames();
    else if (event.Input == Input("_Pause"))
        TogglePauseByPlayer();
    else if (event.Input == Input("_F1") || event.Input == Input("_F2"))
        return Vote(event.Input == Input("_F1"));
    else if (event.Input == Input("_F12"))
        return EditModeScript();
    else
        return OnDebugKey(*this, event);
    return true;
}

bool CGamePlayground::Vote(bool isYes) const
{
    if (!App->Network || !CanLocalPlayerVote(*App->Network)) return false;
    CastLocalVote(*App->Network, isYes);
    return true;
}

// Opens the script of the mode if it runs on this machine, or else that of the map. Returns false if there is none.
// Also returns false if the left Control or Shift key is held, because such combinations are left to other code.
bool CGamePlayground::EditModeScript() const
{
    const CInputPort* const port = App->InputPort.Get();
    const bool isOtherKey = port && (port->IsKeyDown(SInputKey("LCONTROL")) || port->IsKeyDown(SInputKey("LSHIFT")));
    const CGameCtnNetwork* const session = GetSession(*App);
    const CGameCtnChallenge* const map = App->GetChallenge();
    const bool hasScript = session && (session->ModeScript || (map && !map->ChallengeScript.empty()));
    if (isOtherKey || !hasScript || !session->ModeServices) return false;
    session->ModeServices->EditModeScript();
    return true;
}

void CGamePlayground::SaveScreenshot()
{
    constexpr auto kKind = CHmsViewport::ECapture::Bmp;
    CHmsViewport* const viewport = App->Viewport.Get();
    CSystemFids& folder = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFolderByPath(u"ScreenShots\\");
    if (!viewport) return;
    viewport->MakeScreenShotName(folder, kKind);
    viewport->RequestCapture(kKind);
}

// Successive presses of the key show the headlines of the analyzer, show all of it, only note that the next game begins
// with it, and hide it.
void CGamePlayground::StepAnalyzerMode()
{
    s_BeginsWithAnalyzer = !s_BeginsWithAnalyzer;
    if (s_BeginsWithAnalyzer) return ShowAnalyzer();
    if (!Analyzer) return;
    Analyzer->NextMode();
    if (Analyzer->GetMode() == CGameAnalyzer::Off) HideAnalyzer();
}

void CGamePlayground::ShowAnalyzer()
{
    if (Analyzer || !App || !App->GameCamera) return;
    CControlStyleSheet* const sheet = App->Resources ? App->Resources->StyleSheetFid.GetOrLoad() : nullptr;
    CControlStyle* const style = sheet ? sheet->GetStyleById(CMwId("Default")) : nullptr;
    Analyzer = new CGameAnalyzer({ App->GameCamera->SceneCamera, App->AudioPort.Get(), App->Network.Get(), style });
}

void CGamePlayground::HideAnalyzer() { Analyzer = nullptr; }
