/*
 * Queues requests to a router and carries them out on a thread that exists only while steps are
 * left. Init must come first: it queues the search whose gateway the later steps use, and the
 * mapping methods refuse to work without it. Their `true` means only that a step was queued, not
 * that the router has agreed. WaitUntilDone tells when the queue has run empty, but not how the
 * steps went.
 */
#include "net/http/upnp.h"

#include "net/socket/address.h"
#include "platform/gateway.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

MW_CLASS_TABLE(CNetUPnP) = {
    .ClassId = 0x12022000,
};

// The thread holds a shared reference to the worker, so the plain `this` in the steps stays valid
// after CNetUPnP is gone. shared_from_this requires that a shared_ptr already owns the worker.
class CNetUPnP::CWorker : public std::enable_shared_from_this<CWorker> {
public:
    using FTask = std::function<void(CHostGateway& gateway)>;

    explicit CWorker(CFastString gatewayUrl) : m_GatewayUrl(std::move(gatewayUrl)) {}

    // Looks for the router, even if one is known, because its address may have changed. If none is found, the known one
    // stays in use.
    void Search()
    {
        Add([this] {
            auto found = m_GatewayUrl.empty() ? FindGateway() : OpenGateway(m_GatewayUrl);
            if (found) m_Gateway = std::move(found);
        });
    }
    void Tell(FTask task)
    {
        Add([this, task = std::move(task)] {
            // Tested when the step runs, not when it is queued, so a task queued during the search
            // still finds the gateway. Without one the task is dropped, not kept for later.
            if (m_Gateway) task(*m_Gateway);
        });
    }
    bool WaitUntilDone(u32 ms)
    {
        std::unique_lock lock(m_Mutex);
        return m_Done.wait_for(lock, std::chrono::milliseconds(ms), [this] { return !m_IsBusy; });
    }

private:
    void Add(std::function<void()> step)
    {
        const std::lock_guard lock(m_Mutex);
        m_Steps.push_back(std::move(step));
        // Only the step that finds the worker idle starts a thread. If three steps are added
        // quickly, the first starts it and the other two just join the queue.
        if (!std::exchange(m_IsBusy, true)) std::thread([self = shared_from_this()] { self->Work(); }).detach();
    }
    void Work()
    {
        std::unique_lock lock(m_Mutex);
        while (!m_Steps.empty()) {
            const std::function<void()> step = std::move(m_Steps.front());
            m_Steps.pop_front();
            // Unlocked while the step runs, so that a slow router does not block Add, and
            // WaitUntilDone can give up in time.
            lock.unlock();
            step();
            lock.lock();
        }
        // Cleared under the same lock that saw the empty queue. A step added just before is still
        // taken by the loop, and one added just after starts a new thread, so none is left lying.
        m_IsBusy = false;
        m_Done.notify_all();
    }

    const CFastString m_GatewayUrl;
    std::unique_ptr<CHostGateway> m_Gateway; // only the worker's thread uses this member
    std::mutex m_Mutex;                      // protects the members below
    std::condition_variable m_Done;
    std::deque<std::function<void()>> m_Steps;
    bool m_IsBusy = false;
};

CNetUPnP::CNetUPnP(CFastString gatewayUrl) : m_Worker(std::make_shared<CWorker>(std::move(gatewayUrl))) {}
CNetUPnP::~CNetUPnP()
{
    constexpr u32 kPatience = 1000;
    m_Worker->WaitUntilDone(kPatience);
}

static const char* ProtocolName(u32 protocol)
{
    return protocol == CNetUPnP::Tcp ? "TCP" : protocol == CNetUPnP::Udp ? "UDP" : nullptr;
}

bool CNetUPnP::Init()
{
    m_HasGatewayLibrary = HasGatewayLibrary();
    if (m_HasGatewayLibrary) m_Worker->Search();
    return m_HasGatewayLibrary;
}

// Removes the port's mapping first, because a mapping of an earlier session may lead to another machine.
bool CNetUPnP::SetPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description)
{
    // Both steps are queued in this order, and one thread runs them in turn. The first return
    // value can be ignored, because AddPortMapping refuses in the same cases.
    RemovePortMapping(protocol, port);
    return AddPortMapping(protocol, port, client, description);
}

bool CNetUPnP::AddPortMapping(u32 protocol, u16 port, const SSockAddr& client, const CFastString& description)
{
    const char* const name = ProtocolName(protocol);
    if (!name || !m_HasGatewayLibrary) return false;
    // Captured by value, because the step may run after the caller's arguments are gone. `name`
    // points to a string literal, which stays valid.
    m_Worker->Tell([=](CHostGateway& gateway) {
        gateway.AddPortMapping(name, port, SockAddrToString(client, false), client.Port, description);
    });
    return true;
}

bool CNetUPnP::RemovePortMapping(u32 protocol, u16 port)
{
    const char* const name = ProtocolName(protocol);
    if (!name || !m_HasGatewayLibrary) return false;
    m_Worker->Tell([=](CHostGateway& gateway) { gateway.RemovePortMapping(name, port); });
    return true;
}

bool CNetUPnP::WaitUntilDone(u32 ms) const { return m_Worker->WaitUntilDone(ms); }
