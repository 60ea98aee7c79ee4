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
    // Called for a node whose corpus the light map cannot light (see CanLight), although the node's shader can sample a
    // light map. `layer` is the layer of texture coordinates that the shader would use for this.
    virtual void OnUnlitNode(CPlugTree& node, const GmIso4& location, u32 layer) = 0;
    // Returns true while the light map is being computed. Meanwhile, the zone's clock stands still at the time that is
    // written to `sceneTimeMs`.
    virtual bool GetComputeTime(u32* /*sceneTimeMs*/) const { return false; }
    // Returns the colour of the light map at `uv` as 0xAARRGGBB, in sRGB, or nothing if there is no image to read.
    virtual std::optional<u32> SampleImage(GmVec2 uv) const = 0;

    CHmsZoneVPacker* ZoneVPacker = nullptr;
    // GetLightMapColorAt() makes colours greyer that are darker than 1 / s_SampledSaturation, and multiplies all
    // colours by s_SampledBrightness.
    static inline float s_SampledSaturation = 32, s_SampledBrightness = 1;
};
