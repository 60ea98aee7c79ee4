#include "game/session/tools/mode_services.h"

#include "game/application/ctn_app.h"
#include "game/application/script_editor.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_script.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/seats.h"

// Sends a request about a ladder match to the master server. Then calls OnLadderRequestDone of the mode's script, even
// if the request has failed or nothing had to be sent.
void CGameModeServices::StartLadderRequest(CMwRoutine request)
{
    m_LadderRequest.Start([](CGameCtnNetwork& session, CMwRoutine request) -> CMwRoutine {
        co_await std::move(request);
        if (session.ModeScript) session.ModeScript->OnLadderRequestDone();
    }(m_Session, std::move(request)));
}

void CGameModeServices::CancelLadderMatch()
{
    m_LadderRequest.Abort();
    Ladder.Discard();
}

void CGameModeServices::BalanceTeams() { ::BalanceTeams(m_Session); }

static CMwRoutine EditPlaygroundScript(CMwNodRef<CGameCtnApp> app, CMwNodRef<CGamePlaygroundScript> mode)
{
    CMwNodRef<CPlugFileTextScript> script = mode->GetScript();
    if (!script) script = new CPlugFileTextScript;
    const bool hasFailed = std::exchange(mode->HasCompileError, false);
    if (co_await EditScript(*app,
                            { .Script = script, .Params = mode->GetCompileSettings(), .CompilesAtOnce = hasFailed }))
        mode->SetScriptFromFile(script.Get());
}

static CMwRoutine EditMapScript(CMwNodRef<CGameCtnApp> app, CMwNodRef<CGameCtnChallenge> map)
{
    const CMwNodRef<CGameCtnChallengeScript> host = app->CreateChallengeScript();
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = map->ChallengeScript;
    if (!co_await EditScript(*app, { .Script = script, .Params = host->GetCompileSettings() })) co_return;
    map->ChallengeScript = script->Text;
    host->Init(*map);
}

// Edits the script of the map if no mode script runs on this machine.
void CGameModeServices::EditModeScript()
{
    CGameCtnApp* const app = m_Session.App.Get();
    if (!app || !m_Editor.IsIdle()) return;
    CGameCtnChallenge* const map = app->GetChallenge();
    if (m_Session.ModeScript)
        m_Editor.Start(EditPlaygroundScript(app, m_Session.ModeScript));
    else if (map && !map->ChallengeScript.empty())
        m_Editor.Start(EditMapScript(app, map));
}
