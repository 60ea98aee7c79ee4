#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <optional>

class CHmsZoneVPacker;

// What the packer and its zone need from the light map that lights the scenery.
class CHmsVPackerLightMap : public CMwNod {
public:
    virtual bool CanComputeOnDevice(const CHmsZone* zone) const = 0;
    virtual void AddReceiver(CHmsCorpus& corpus) = 0;
    virtual void RemoveReceiver(CHmsCorpus& corpus) = 0;
    virtual bool CanLight(const CHmsCorpus& corpus) const = 0;
    // Is called for a node whose corpus has no place in the light map, but whose shader would read it at the texture
    // coordinates of layer `layer`.
    virtual void OnUnlitNode(CPlugTree& node, const GmIso4& location, u32 layer) = 0;
    // While light is computed, returns true, and sets `sceneTimeMs` to the time at which the zone's clock stands still.
    virtual bool GetComputeTime(u32* /*sceneTimeMs*/) const { return false; }
    // Returns the colour of the light map at `uv` as 0xAARRGGBB, in sRGB, or nothing if there is no image to read.
    virtual std::optional<u32> SampleImage(GmVec2 uv) const = 0;

    CHmsZoneVPacker* ZoneVPacker = nullptr;
    // GetLightMapColorAt() applies these values to the colours that it reads from the image.
    static inline float s_SampledSaturation = 32, s_SampledBrightness = 1;
};
