#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"

// The layers that make up a frame, from back to front. The set does not keep them alive: the entry of a destroyed layer
// is null until the set is drawn again. The destructor of a set takes it off its viewport.
struct SHmsLayerSet {
    SHmsLayerSet() = default;
    SHmsLayerSet(const SHmsLayerSet&) = delete;
    SHmsLayerSet& operator=(const SHmsLayerSet&) = delete;
    ~SHmsLayerSet();

    CFastBuffer<CMwNodLink<CHmsZoneOverlay>> Underlays;
    CFastBuffer<CMwNodLink<CHmsCamera>> Cameras;
    CFastBuffer<CMwNodLink<CHmsZoneOverlay>> Overlays; // sorted by SortOrder

private:
    friend CHmsViewport;
    CMwNodLink<CHmsViewport> m_Viewport; // the viewport on which the set is pushed, if any
};
