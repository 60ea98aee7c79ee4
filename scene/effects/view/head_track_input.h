#pragma once

#include "core/gm/gm.h"

// Where the player's head is, before the centre of a screen of that size.
struct SFxHead {
    GmVec3 Pos{ 0, 0, -2 };
    GmVec2 ScreenSize{ 0.375f, 0.3f };
    float ZOffset = 0;
    float WorldScale = 5; // from the screen's units to those of the world
};

// What a program beside this one tells of the head, in memory that both share.
class CHeadTrackInput {
public:
    CHeadTrackInput() = default;
    CHeadTrackInput(const CHeadTrackInput&) = delete;
    ~CHeadTrackInput();

    bool Open(const char* name = "/SkHalvory_VrDesktop"); // false while the other program is not there
    bool IsOpen() const { return m_Block; }
    // False without a new sample. One that makes no sense is taken away too, but changes nothing.
    bool Take(SFxHead* head, u32 command);

private:
    struct SBlock;
    SBlock* m_Block = nullptr;
};
