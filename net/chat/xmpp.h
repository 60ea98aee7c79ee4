#pragma once

#include "core/nod.h"
#include "net/chat/session.h"

class CMwCmdFastCall;

// The client for instant messages. It works on its sessions in each frame.
class CNetXmpp : public CMwNod {
    MW_CLASS(CNetXmpp, CMwNod)

    ~CNetXmpp() override;

    void Start();
    void Stop();
    CNetXmppSession* OpenSession(SNetXmppSessionParams params); // null if no connection can be started
    void CloseSession(CNetXmppSession* session); // deletes the session at once, without telling the server

private:
    void Tick();
    void Pump();

    std::vector<std::unique_ptr<CNetXmppSession>> m_Sessions;
    CMwNodRef<CMwCmdFastCall> m_TickCommand;
};
