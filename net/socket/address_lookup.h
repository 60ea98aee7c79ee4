#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

#include <memory>
#include <optional>

// Looks up the address of a host while the game goes on, because without a working line that can take ten seconds.
class CNetAddressLookup {
public:
    void Start(const CFastString& name, u32 choice = 0); // see SockAddrFromString
    void Forget() { m_Answer = nullptr; }
    bool IsRunning() const { return bool(m_Answer); }
    std::optional<SSockAddr> TakeResult(); // returns the address once; only zeros if the name is unknown

private:
    struct SAnswer;
    std::shared_ptr<SAnswer> m_Answer; // shared with the thread that looks up the address
};
