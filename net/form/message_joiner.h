#pragma once

#include "platform/types.h"

#include <map>
#include <span>
#include <vector>

// Joins the parts of messages that took several datagrams. The parts may arrive in any order.
class CNetMessageJoiner {
public:
    // The most bytes of all waiting parts. When there are more, the oldest messages are dropped.
    static constexpr size_t kMaxBytes = 0x400000;

    enum EResult { Refused, Kept, Complete };
    EResult Add(u16 number, u8 index, bool isLast, std::span<const u8> part, std::vector<u8>* message);
    void DropBefore(u16 number); // drops the unfinished messages that are older than `number`

    u32 Started = 0, Completed = 0, PartsReceived = 0;

private:
    struct SMessage {
        std::map<u8, std::vector<u8>> Parts;
        u32 Count = 0; // how many parts the message has; 0 until the last part has come, which tells it
        size_t Bytes = 0;
    };
    using FMessages = std::map<u16, SMessage>;
    FMessages::iterator FindOldest(u16 newest);
    void Drop(FMessages::iterator message);

    FMessages m_Messages;
    size_t m_Bytes = 0;
};
