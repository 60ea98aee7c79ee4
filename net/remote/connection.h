#pragma once

#include "net/remote/remote_control.h"
#include "net/socket/sockets.h"

#include <deque>

// Puts the messages of a tool together from what arrives: a size, a handle, and a text.
class CRemoteMessageReader {
public:
    // Takes its part from the front of the bytes. True when that completes a message; the next call begins another one.
    bool Read(std::span<const u8>* bytes, u32 maxSize);

    u32 GetHandle() const { return m_Header[1]; }
    CFastString Text;

private:
    u32 m_Header[2] = {};
    u32 m_HeaderBytes = 0;
};

// A tool that is connected. Errors of the network, and the tool's own ones, are thrown as CNetSystemError.
class CRemoteConnection {
public:
    explicit CRemoteConnection(CNetTcpConnectedSocket socket) : Socket(std::move(socket)) {}

    void Send(u32 handle, const CFastString& text); // without a handle only the size stands in front
    void Flush();
    bool IsSending() const { return !m_Queue.empty(); } // until the tool reads more

    CNetTcpConnectedSocket Socket;
    SRpcUser Auth;
    u32 AskedHandle = 0; // of the last call of the game that it was sent: it may answer no other
    CRemoteMessageReader Reader;
    struct SCall {
        u32 Handle;
        CFastString Text;
    };
    std::deque<SCall> Calls; // that have not run yet: the first one must wait, and the others for it

private:
    std::deque<CFastString> m_Queue; // the first one is on its way
    size_t m_SentBytes = 0;          // of that one
    size_t m_QueuedBytes = 0;
};
