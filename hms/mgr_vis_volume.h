#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

// The boxes of fog that a renderer draws in a zone. The game fills `Volumes` anew after blocks with fog have come or
// gone.
class CHmsMgrVisVolume : public CMwNod {
public:
    static constexpr u32 kNoStyle = 0xFFFFFFFF;

    struct SStyle {
        std::array<u32, 4> DensityAndColorBits = {}; // the fog's density and its linear colour, as the bits of floats
        u32 Key = kNoStyle;
    };
    // Names the style of a volume: `Style`, or if that is null, the one of the manager's `Styles` that has the key
    // `StyleKey`.
    struct SSource {
        const SStyle* Style = nullptr;
        u32 StyleKey = kNoStyle;
    };
    struct SVolume {
        GmBoxAligned Box;
        // The sides of the box beyond which the same fog goes on, as colours, 0xAARRGGBB: red is 0xFF for a side in the
        // direction of x, blue for one in the direction of z. JoinedLowSides has the sides with the lower coordinates.
        // Green stands for y: the game always sets it in JoinedLowSides, and never in JoinedHighSides.
        u32 JoinedHighSides, JoinedLowSides;
        std::array<u32, 4> DensityAndColorBits;
    };

    void ClearVolumes() { Volumes.clear(); }
    // Adds nothing if the source names no known style.
    void AddVolume(const GmBoxAligned& box, const SSource& source, const GmColor& joinedLowSides,
                   const GmColor& joinedHighSides);

    std::vector<SStyle> Styles;
    bool AreVolumesOutdated = false;
    std::vector<SVolume> Volumes;

    // The shaders and the mesh with which renderers show where players may not go.
    CMwNodRef<CPlugShader> OffZoneSurfaceShader, OffZoneLayerShader;
    CMwNodRef<CPlugVisual> OffZoneVisual;
};
