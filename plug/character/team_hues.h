#pragma once

#include "plug/file/file_img.h"

// The hues that the artist of a skin has used for the parts that show the team. From 0 to 1, or kUnknown.
struct SPlugTeamHues {
    static constexpr float kUnknown = -1;
    float Energy = kUnknown; // hue of the parts that glow
    float Team = kUnknown;   // hue of the diffuse texture, where the mask is bright
};

// Computes the hues from block-compressed images. `diffuse` and `energy` must have the same size, and `teamMask` that
// of one of their levels.
SPlugTeamHues ComputeTeamHues(const CPlugFileImg& teamMask, const CPlugFileImg& diffuse, const CPlugFileImg& energy);
