#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "platform/types.h"

class CGameCtnNetwork;

// What tools have set for the server is there again at the next start of the program, however this one ends.

// Saves what has changed while it lives.
class CServerSettingsKeeper {
public:
    explicit CServerSettingsKeeper(CGameCtnNetwork* session);
    CServerSettingsKeeper(const CServerSettingsKeeper&) = delete;
    ~CServerSettingsKeeper();

private:
    const CMwNodLink<CGameCtnNetwork> m_Session;
    const std::vector<u8> m_Before;
};

void KeepServerSettings(const CGameCtnNetwork& session); // that somebody else has set anew
void LoadServerSettings(CGameCtnNetwork& session);
