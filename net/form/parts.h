#pragma once

#include "platform/types.h"

#include <map>
#include <span>
#include <vector>

// Joins messages that took several datagrams, in whatever order these come.
class CNetParts {
public:
    static constexpr size_t kMaxBytes = 0x400000; // of all that wait; the oldest go first

    enum EResult { Refused, Kept, Complete };
    EResult Add(u16 number, u8 index, bool isLast, std::span<const u8> part, std::vector<u8>* message);
    void DropBefore(u16 number); // what is older will not be completed

    u32 Started = 0, Completed = 0, Received = 0;

private:
    struct SMessage {
        std::map<u8, std::vector<u8>> Parts;
        u32 Count = 0; // known once the last part came
        size_t Bytes = 0;
    };
    using FMessages = std::map<u16, SMessage>;
    FMessages::iterator FindOldest(u16 newest);
    void Drop(FMessages::iterator message);

    FMessages m_Messages;
    size_t m_Bytes = 0;
};
