/*
 * Answers HTTP requests on a background thread with the text that a callback returns, and records
 * them for the owner to take. One connection is served at a time, so a slow exchange holds up the
 * others. The callback runs on that thread, outside the mutex, which guards the recorded requests.
 */
#include "tests/web_server.h"

#include <algorithm>
#include <array>
#include <chrono>

static void Pause() { std::this_thread::sleep_for(std::chrono::milliseconds(1)); }

CScriptedWebServer::CScriptedWebServer(std::function<std::string(const std::string&)> answer)
    : m_Answer(std::move(answer))
{
    SSockAddr address = { 0x7F000001 };
    m_Listener.Open(CHostSocket::Stream);
    m_Listener.Bind(address);
    m_Listener.Listen(100);
    // The bind names no port, so the one in use is read back here.
    m_Listener.GetLocalAddress(&address);
    Port = address.Port;
    m_Thread = std::thread([this] { Run(); });
}

CScriptedWebServer::~CScriptedWebServer()
{
    // Must precede the join, because the loops of the thread end by this flag.
    m_IsOver = true;
    m_Thread.join();
}

std::vector<std::string> CScriptedWebServer::TakeRequests()
{
    const std::lock_guard lock(m_Mutex);
    return std::exchange(m_Requests, {});
}

void CScriptedWebServer::Run()
{
    while (!m_IsOver) {
        CHostSocket socket;
        SSockAddr peer;
        if (m_Listener.Accept(&socket, &peer) == 0 || TakeOpenWithRequest(&socket))
            Serve(socket);
        else
            Pause();
    }
}

bool CScriptedWebServer::TakeOpenWithRequest(CHostSocket* socket)
{
    const auto isReadable = [](const CHostSocket& each) -> bool { return FindReadableSockets(std::array{ &each })[0]; };
    const auto found = std::ranges::find_if(m_Open, isReadable);
    if (found == m_Open.end()) return false;
    *socket = std::move(*found);
    m_Open.erase(found);
    return true;
}

void CScriptedWebServer::Serve(CHostSocket& socket)
{
    std::string request;
    const auto isWhole = [&] {
        const size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
        if (head == request.npos) return false;
        // Without a Content-Length, `length` is npos and the head alone is enough. With the head
        // ending at 60 and a length of 5, 60 + 4 + 5 = 69 bytes are needed.
        return length >= head || request.size() >= head + 4 + std::stoul(request.substr(length + 16));
    };
    while (!isWhole() && !m_IsOver) {
        u8 room[4096];
        u32 received = 0;
        const u32 error = socket.Receive(room, &received);
        // The peer closed before its request was whole, so it is neither recorded nor answered.
        if (error == 0 && received == 0) return;
        request.append(reinterpret_cast<const char*>(room), received);
        if (error != 0) Pause();
    }
    const std::string answer = m_Answer(request);
    {
        // Recorded before the answer is sent, so a client that has its answer can rely on finding
        // the request in TakeRequests.
        const std::lock_guard lock(m_Mutex);
        m_Requests.push_back(std::move(request));
    }
    // Sends nothing and holds the connection until the peer closes it, the server ends or 10 s
    // pass.
    if (answer == kSilence) {
        u8 room[4096];
        u32 received = 0;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        const auto isThere = [&] {
            const u32 error = socket.Receive(room, &received);
            return error == kSocketWouldBlock || (error == 0 && received != 0);
        };
        while (!m_IsOver && isThere() && std::chrono::steady_clock::now() < end) Pause();
        return;
    }
    for (size_t at = 0; at < answer.size() && !m_IsOver;) {
        u32 sent = 0;
        const std::span<const u8> rest(reinterpret_cast<const u8*>(answer.data()) + at, answer.size() - at);
        const u32 error = socket.Send(rest, &sent);
        if (error == kSocketWouldBlock)
            Pause();
        else if (error != 0)
            return;
        // A send may take only part of the rest.
        at += sent;
    }
    if (answer.find("\r\nConnection: keep-alive\r\n") != answer.npos) m_Open.push_back(std::move(socket));
}

std::string WebAnswer(const std::string& status, const std::string& body, const std::string& headers)
{
    // Each line in `headers` must bring its own line break, since the blank line follows directly.
    return "HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
           headers + "\r\n" + body;
}
