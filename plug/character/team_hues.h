#pragma once

#include "plug/file/file_img.h"

// The hues that the artist of a skin has used for the parts that show the team. From 0 to 1, or kUnknown.
struct SPlugTeamHues {
    static constexpr float kUnknown = -1;
    float Energy = kUnknown; // hue of the parts that glow
    float Team = kUnknown;   // hue of the diffuse texture, where the team mask is bright
};

// Computes the hues from the textures of a skin, which must be block-compressed or JPEG files. `teamMask` is bright
// where `diffuse` shows the team, and as large as one of the mip levels of `diffuse`. `energy` is as large as
// `diffuse`. Other textures give unknown hues.
SPlugTeamHues ComputeTeamHues(const CPlugFileImg& teamMask, const CPlugFileImg& diffuse, const CPlugFileImg& energy);
