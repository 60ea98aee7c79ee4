#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

#include <memory>
#include <optional>

// Finds out the address behind a name while the game goes on: where the line is dead that takes ten seconds.
class CNetAddressLookup {
public:
    void Start(const CFastString& name);
    void Forget() { m_Answer = nullptr; }
    bool IsRunning() const { return bool(m_Answer); }
    std::optional<SSockAddr> TakeResult(); // once; nothing but zeros when nobody knows it

private:
    struct SAnswer;
    std::shared_ptr<SAnswer> m_Answer; // whoever asks for us has it, too
};
