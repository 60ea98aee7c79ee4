#pragma once

#include "core/nod.h"
#include "net/chat/session.h"

class CMwCmdFastCall;

// The client for instant messages: its sessions go on with each frame.
class CNetXmpp : public CMwNod {
    MW_CLASS(CNetXmpp, CMwNod)

    ~CNetXmpp() override;

    void Start();
    void Stop();
    CNetXmppSession* OpenSession(SNetXmppSessionParams params); // null when there is no way to the server
    void CloseSession(CNetXmppSession* session);                // at once, without a word

private:
    void Tick();
    void Pump();

    std::vector<std::unique_ptr<CNetXmppSession>> m_Sessions;
    CMwNodRef<CMwCmdFastCall> m_TickCommand;
};
