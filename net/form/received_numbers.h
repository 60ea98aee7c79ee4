#pragma once

#include "platform/types.h"

#include <vector>

// Remembers which of a peer's message numbers have come. The number after 65535 is 0. Datagrams whose number is
// repeated or far from the others are refused. Messages by TCP are not checked, because TCP delivers each of them once,
// however late.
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
    // For each of the latest numbers: whether it has come. The size is a power of two, because it must divide 65536.
    // Otherwise numbers shortly before 65535 would share their marks with those that follow from 0 on.
    std::vector<bool> m_Marks;
};
