#pragma once

#include "core/gm/gm.h"

// Where the player's head is, measured from the centre of a screen of `ScreenSize`.
struct SFxHead {
    GmVec3 Pos{ 0, 0, -2 };
    GmVec2 ScreenSize{ 0.375f, 0.3f };
    float ZOffset = 0;
    float WorldScale = 5; // the factor from the screen's units to those of the world
};

// Gets the place of the player's head from another program, through memory that the two programs share.
class CHeadTrackInput {
public:
    CHeadTrackInput() = default;
    CHeadTrackInput(const CHeadTrackInput&) = delete;
    ~CHeadTrackInput();

    // Returns false if the memory of the other program cannot be opened.
    bool Open(const char* name = "/SkHalvory_VrDesktop");
    bool IsOpen() const { return m_Block; }
    // Takes a new sample, and answers it with `command`. Returns false if there is no new sample. A sample with
    // impossible values is taken too, but leaves `head` as it was.
    bool Take(SFxHead* head, u32 command);

private:
    struct SBlock;
    SBlock* m_Block = nullptr;
};
