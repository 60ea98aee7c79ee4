#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <optional>

class CHmsZoneVPacker;

// What the packer asks of the light map that lights its scenery, and tells it.
class CHmsVPackerLightMap : public CMwNod {
public:
    virtual bool CanComputeOnDevice(const CHmsZone* zone) const = 0;
    virtual void AddReceiver(CHmsCorpus& corpus) = 0;
    virtual void RemoveReceiver(CHmsCorpus& corpus) = 0;
    virtual bool HasPlaceFor(const CHmsCorpus& corpus) const = 0;
    // For a node of a corpus that has no place, whose shader would read its light by that texture layer.
    virtual void SetUpLayer(CPlugTree& node, const GmIso4& location, u32 layer) = 0;
    // While it is computed: at what time of the scene, whose clock stands until then.
    virtual bool GetComputeTime(u32* /*ms*/) const { return false; }
    virtual std::optional<u32> SampleImage(GmVec2 uv) const = 0; // 0xAARRGGBB, in sRGB; none before it has light

    CHmsZoneVPacker* ZoneVPacker = nullptr;
    // For the colours that particles take from the image. The computation sets them.
    static inline float s_Saturation = 32, s_Scale = 1;
};
