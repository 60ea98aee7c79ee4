/*
 * Owns the chat sessions and drives them with two callbacks that Start registers: Pump moves bytes
 * at high frequency, while Tick deletes the finished sessions and steps the others. m_TickCommand
 * also tells whether both callbacks are registered, so a second Start or Stop changes nothing
 * there.
 */
#include "net/chat/xmpp.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"

MW_CLASS_TABLE(CNetXmpp) = {
    .ClassId = 0x12033000,
    .Factory = MwNew<CNetXmpp>,
};

CNetXmpp::~CNetXmpp() { Stop(); }

void CNetXmpp::Start()
{
    if (m_TickCommand) return;
    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    m_TickCommand = &core.GetBuffer(kMomentReceive).AddFastCall(MwBind<&CNetXmpp::Tick>(*this));
    core.AddHighFreqFastCall(MwBind<&CNetXmpp::Pump>(*this));
}

void CNetXmpp::Stop()
{
    m_Sessions.clear();
    if (!m_TickCommand) return;
    CMwCmdBufferCore::s_Instance->RemoveHighFreqFastCall(MwBind<&CNetXmpp::Pump>(*this));
    m_TickCommand->Stop();
    m_TickCommand = nullptr;
}

CNetXmppSession* CNetXmpp::OpenSession(SNetXmppSessionParams params)
{
    CNetTcpUnconnectedClientSocket socket;
    if (!socket.Open(params.NoDelay, &params.LocalPort, params.BindAddress)) return nullptr;
    try {
        // The session is built after Open, which gets a pointer to LocalPort, so its copy of
        // `params` holds what Open left there.
        m_Sessions.push_back(std::make_unique<CNetXmppSession>(params, socket.Connect(params.ServerAddress)));
        return m_Sessions.back().get();
    } catch (const CNetSystemError&) {
        return nullptr;
    }
}

void CNetXmpp::CloseSession(CNetXmppSession* session)
{
    std::erase_if(m_Sessions, [session](const auto& each) { return each.get() == session; });
}

// Removes the sessions that are over, after a last Pump, which sends the end of the stream if there was no error.
// Advances all others.
void CNetXmpp::Tick()
{
    std::erase_if(m_Sessions, [](const auto& session) {
        if (!session->IsDisconnectDone()) return false;
        session->Pump();
        return true;
    });
    // A session that closes in this Step stays in the list until the next Tick, which gives it the
    // last Pump.
    for (const auto& session : m_Sessions) session->Step();
}

void CNetXmpp::Pump()
{
    for (const auto& session : m_Sessions) session->Pump();
}
