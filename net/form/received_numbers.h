#pragma once

#include "platform/types.h"

#include <vector>

// Remembers which of a peer's message numbers have come. The number after 65535 is 0. Datagrams whose number is
// repeated or far from the others are refused. Messages by TCP need no such check: they are new, however long they were
// held up.
class CNetReceivedNumbers {
public:
    explicit CNetReceivedNumbers(u16 window);

    bool Accepts(u16 number) const;
    void Record(u16 number); // must be called for each message that was accepted

    u32 Expected = 0;
    u32 Lost = 0, Total = 0;

private:
    std::vector<bool>::reference MarkOf(u16 number) { return m_Marks[number % m_Marks.size()]; }

    const u16 m_Window;
    std::vector<bool> m_Marks; // the count of marks is a power of two, so that number 0 can follow 65535
};
