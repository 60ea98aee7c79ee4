#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

// Coloured boxes that a renderer draws over a zone. Whoever owns their source fills the list anew when that changes.
class CHmsMgrVisVolume : public CMwNod {
public:
    static constexpr u32 kNoStyle = 0xFFFFFFFF;

    struct SStyle {
        std::array<u32, 4> Words = {}; // a renderer's
        u32 Key = kNoStyle;
    };
    // A volume has a style of its own, or names one of the table.
    struct SSource {
        const SStyle* Style = nullptr;
        u32 StyleKey = kNoStyle;
    };
    struct SVolume {
        GmBoxAligned Box;
        u32 ColorA, ColorB; // 0xAARRGGBB
        std::array<u32, 4> StyleWords;
    };

    void ClearVolumes() { Volumes.clear(); }
    // Nothing is added without a style.
    void AddVolume(const GmBoxAligned& box, const SSource& source, const GmColor& colorB, const GmColor& colorA);

    std::vector<SStyle> Styles;
    bool NeedsRebuild = false;
    std::vector<SVolume> Volumes;

    // For renderers, which show with them where players may not go.
    CMwNodRef<CPlugShader> OffZoneSurfaceShader, OffZoneLayerShader;
    CMwNodRef<CPlugVisual> OffZoneVisual;
};
