#pragma once

#include "platform/sockets.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

// Answers each request with what a test gives it, then closes the connection. If the answer has the header "Connection:
// keep-alive", the connection stays open for further requests.
class CScriptedWebServer {
public:
    // If a test gives this answer, the server says nothing until the client gives up, or until 10 s have passed.
    static constexpr std::string_view kSilence = "silence";

    explicit CScriptedWebServer(std::function<std::string(const std::string& request)> answer);
    ~CScriptedWebServer();

    std::string GetUrl() const { return "http://127.0.0.1:" + std::to_string(Port); }
    std::vector<std::string> TakeRequests();

    u16 Port = 0;

private:
    void Run();
    bool TakeOpenWithRequest(CHostSocket* socket);
    void Serve(CHostSocket& socket);

    const std::function<std::string(const std::string&)> m_Answer;
    CHostSocket m_Listener;
    std::vector<CHostSocket> m_Open;
    std::mutex m_Mutex;
    std::vector<std::string> m_Requests;
    std::atomic<bool> m_IsOver = false;
    std::thread m_Thread;
};

std::string WebAnswer(const std::string& status, const std::string& body, const std::string& headers = {});
