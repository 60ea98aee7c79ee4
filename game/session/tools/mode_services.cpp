#include "game/session/tools/mode_services.h"

#include "game/application/ctn_app.h"
#include "game/application/script_editor.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/seats.h"

// Whatever the master server says, the game goes on.
void CGameModeServices::Run(CMwRoutine request)
{
    m_Request.Start([](CGameCtnNetwork& session, CMwRoutine request) -> CMwRoutine {
        co_await std::move(request);
        if (session.ModeScript) session.ModeScript->OnLadderAnswer();
    }(m_Session, std::move(request)));
}

void CGameModeServices::CancelLadderMatch()
{
    m_Request.Abort();
    Ladder.Close();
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

void CGameModeServices::EditModeScript()
{
    if (m_Session.App && m_Session.ModeScript && m_Editor.IsIdle())
        m_Editor.Start(EditPlaygroundScript(m_Session.App.Get(), m_Session.ModeScript));
}
