/*
 * Turns a stream of bytes into messages and back. The reader keeps an unfinished header or text
 * between calls, so a message may arrive in pieces of any size. The sender queues messages and
 * leaves what the socket does not take to later Flush() calls.
 */
#include "net/remote/connection.h"

#include <algorithm>
#include <cstring>

bool CRemoteMessageReader::Read(std::span<const u8>* bytes, u32 maxSize)
{
    const auto take = [bytes](size_t count) {
        const std::span<const u8> taken = bytes->first(std::min(count, bytes->size()));
        *bytes = bytes->subspan(taken.size());
        return taken;
    };
    if (m_HeaderBytes < sizeof m_Header) {
        Text.clear();
        const std::span<const u8> part = take(sizeof m_Header - m_HeaderBytes);
        if (part.empty()) return false;
        std::memcpy(reinterpret_cast<u8*>(m_Header) + m_HeaderBytes, part.data(), part.size());
        m_HeaderBytes += u32(part.size());
        if (m_HeaderBytes < sizeof m_Header) return false;
        if (m_Header[0] == 0 || m_Header[0] > maxSize)
            throw CNetSystemError{ CNetSystemError::CallFailed, "CNetIPC::Tick / recep packet too big" };
        if (m_Header[1] == 0) throw CNetSystemError{ CNetSystemError::CallFailed, "CNetIPC::Tick / handle invalid" };
    }
    // If 4 of 10 text bytes have arrived, at most 6 are taken, and the bytes of the next message
    // stay in `bytes`.
    const std::span<const u8> part = take(m_Header[0] - Text.size());
    Text.append(part.begin(), part.end());
    if (Text.size() < m_Header[0]) return false;
    m_HeaderBytes = 0;
    return true;
}

void CRemoteConnection::Send(u32 handle, const CFastString& text)
{
    constexpr size_t kMaxQueued = 512, kMaxQueuedBytes = 0x968000;
    // The front message is left out of both limits, so one big answer alone cannot overflow the
    // queue. The call fails once 514 messages are queued.
    if (!m_Queue.empty() &&
        (m_Queue.size() - 1 > kMaxQueued || m_QueuedBytes - m_Queue.front().size() > kMaxQueuedBytes))
        throw CNetSystemError{ CNetSystemError::CallFailed, "CNetIPC::ClientSend / queue overflow" };
    const u32 header[] = { u32(text.size()), handle };
    CFastString& message = m_Queue.emplace_back();
    message.reserve(sizeof header + text.size());
    message.append(reinterpret_cast<const char*>(header), handle ? sizeof header : sizeof header[0]).append(text);
    m_QueuedBytes += message.size();
    Flush();
}

void CRemoteConnection::Flush()
{
    while (!m_Queue.empty()) {
        const CFastString& message = m_Queue.front();
        const u32 sent =
            Socket.Send({ reinterpret_cast<const u8*>(message.data()) + m_SentBytes, message.size() - m_SentBytes });
        // The socket takes no more now; m_SentBytes marks where the next call continues.
        if (sent == 0) return;
        m_SentBytes += sent;
        if (m_SentBytes < message.size()) continue;
        m_QueuedBytes -= message.size();
        m_SentBytes = 0;
        m_Queue.pop_front();
    }
}
