#pragma once

#include "game/hud/ui_config_mgr.h"

#include <map>

class CGameNetFormPlayground;
class CGameNetwork;

// The variables that the scripts of a server and of its players' interfaces write for each other. Each side sends its
// own variables when they have changed.
class CGameNetScriptVarSync {
public:
    explicit CGameNetScriptVarSync(CGameNetwork& session) : m_Session(session) {}

    using FVariables = std::shared_ptr<SGameUIVariables>;
    const FVariables& GetVariablesSharedWithPlayer(u8 id) { return m_Players[id].Variables; } // called on the server
    // called on the player's machine
    const FVariables& GetVariablesSharedWithServer() const { return m_Server.Variables; }

    void Update(u32 now); // called in each frame; `now` is in ms
    void Receive(const CGameNetFormPlayground& form);
    void ForgetPlayer(u8 id) { m_Players.erase(id); }
    void Reset();       // forgets all variables, for example when this machine joins or leaves a server
    void ForgetMode();  // called when the script of a mode starts, and when it ends
    void ForgetPages(); // on the player's machine: forgets what pages have written

private:
    struct SChannel {
        FVariables Variables = std::make_shared<SGameUIVariables>();
        std::vector<u8> Sent, Received; // the latest variables that were sent, and received
        std::optional<u32> LastSend;
        u32 UnsendableChecksum =
            0; // the checksum of variables that could not be sent, so that they are not tried again
    };
    void Send(SChannel& channel, u8 target);

    CGameNetwork& m_Session;
    std::map<u8, SChannel> m_Players;
    SChannel m_Server;
};
