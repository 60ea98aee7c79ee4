#pragma once

#include "net/remote/remote_control.h"
#include "net/socket/sockets.h"

#include <deque>

// Joins the bytes that come from a tool to messages. Each message consists of the size of its text, a handle and the
// text. An answer has the handle of the call that it answers.
class CRemoteMessageReader {
public:
    // Takes the next part of a message from the front of `bytes`. Returns true if the message is then complete; the
    // next call begins another one.
    bool Read(std::span<const u8>* bytes, u32 maxSize);

    u32 GetHandle() const { return m_Header[1]; }
    CFastString Text;

private:
    u32 m_Header[2] = {};
    u32 m_HeaderBytes = 0;
};

// The connection of a tool. Network errors, and mistakes of the tool such as a message that is too long, are thrown as
// CNetSystemError.
class CRemoteConnection {
public:
    explicit CRemoteConnection(CNetTcpConnectedSocket socket) : Socket(std::move(socket)) {}

    void Send(u32 handle, const CFastString& text); // if `handle` is 0, only the size is sent before the text
    void Flush();
    bool IsSending() const { return !m_Queue.empty(); } // true while messages wait for the tool to read earlier ones

    CNetTcpConnectedSocket Socket;
    SRpcUser Auth;
    // The handle of the last call that the game has sent to the tool. The tool may answer no other call.
    u32 LastGameCallHandle = 0;
    CRemoteMessageReader Reader;
    struct SCall {
        u32 Handle;
        CFastString Text;
    };
    // The waiting calls of the tool: the first one cannot run yet, and the others have to run after it.
    std::deque<SCall> Calls;

private:
    std::deque<CFastString> m_Queue; // messages to the tool, of which the first one is being sent
    size_t m_SentBytes = 0;          // how much of the first message has been sent
    size_t m_QueuedBytes = 0;
};
