#pragma once

#include "game/session/tools/method.h"

#include <deque>

class CGameNetPlayerInfo;

std::span<const SToolMethod> GetTunnelMethods();

// The connection between the game and a program beside it, which exchanges messages with programs of its kind on other
// computers. The game itself comes without such a program: code that adds one has to implement this class, and to set
// CGameTunnel::Pipe.
class CGameMessagePipe {
public:
    static constexpr u32 kMaxSize = 4096;

    virtual bool Put(std::span<const u8> message) = 0; // returns false if the pipe is full, or nobody listens
    virtual bool Take(std::vector<u8>* message) = 0;   // gets the program's next message; false if there is none

protected:
    ~CGameMessagePipe() = default;
};

// Carries messages of programs beside the game, and of tools, between the machines of a game. A budget limits how many
// messages can be sent at once, and how many more after a while.
class CGameTunnel {
public:
    explicit CGameTunnel(CGameNetwork& session);

    // Called when this machine becomes a server or stops being one and, if there is a `Pipe`, when it leaves a server.
    void ResetBudget();
    // returns why the data was refused, or an empty text
    CFastString Send(const std::vector<u8>& data, u8 target);
    void Receive(const std::vector<u8>& data, u8 sender);

    CGameMessagePipe* Pipe = nullptr;

private:
    struct SPace {
        u32 Most, Period, Refill; // `Most` messages can be sent at once. Every `Period` ms, `Refill` more are allowed.
    };
    static constexpr SPace kOfServer{ 50, 500, 4 }, kOfPlayer{ 5, 5000, 1 };
    const SPace& GetPace() const;
    void Update();
    void FillPipe();

    CGameNetwork& m_Session;
    std::deque<std::vector<u8>> m_WaitingForPipe; // messages that wait for room in the pipe
    u32 m_NextRefill = 0;
    u32 m_MessageBudget = kOfPlayer.Most; // how many messages can still be sent
};
