#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"

// What makes up a frame, from back to front. It holds none of them: the entry of one that has ended is empty until
// the next frame. A set that ends leaves its viewport.
struct SHmsLayerSet {
    SHmsLayerSet() = default;
    SHmsLayerSet(const SHmsLayerSet&) = delete;
    SHmsLayerSet& operator=(const SHmsLayerSet&) = delete;
    ~SHmsLayerSet();

    CFastBuffer<CMwNodLink<CHmsZoneOverlay>> Underlays;
    CFastBuffer<CMwNodLink<CHmsCamera>> Cameras;
    CFastBuffer<CMwNodLink<CHmsZoneOverlay>> Overlays; // by their sort order

private:
    friend CHmsViewport;
    CMwNodLink<CHmsViewport> m_Viewport; // on which it is pushed
};
