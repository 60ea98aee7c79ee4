#pragma once

#include "plug/file/file_img.h"

// The colours that a skin's artist chose, from which the game shifts to those of a team. From 0 to 1, or unknown.
struct SPlugTeamHues {
    static constexpr float kUnknown = -1;
    float Energy = kUnknown; // of all that glows
    float Team = kUnknown;   // of the diffuse texture, where the mask is bright
};

// From images in blocks. Diffuse and energy have one size; the mask has that of one of their levels.
SPlugTeamHues ComputeTeamHues(const CPlugFileImg& teamMask, const CPlugFileImg& diffuse, const CPlugFileImg& energy);
