#pragma once

#include "core/buffer.h"
#include "core/gm/gm_field.h"
#include "scene/environment/sea/toy_sea_houle.h"

// All swells of a sea: what floats and what is drawn asks here how high the water stands.
class CSceneToySeaHouleTable : public CMwNod {
    MW_CLASS(CSceneToySeaHouleTable, CMwNod)

    void AddHoule();
    void AppendHoule(CSceneToySeaHoule* houle) { Houles.push_back(houle); }
    // To be called after changes of the swells or their textures. Without the processor's foam a renderer gets bitmaps.
    void PrepareImages(bool withCpuFoam);

    void SetTime(u32 timeMs, bool isSet); // not set: the swells have none
    void SetWindAngle(float angle);
    float GetMaxAmplitude() const;

    // Points are (x, z).
    float GetHeight(GmVec2 point) const;
    float GetAttitudeHeight(GmVec2 point) const; // by the swells that count for what floats
    SSeaPoint GetHeightAndFoam(GmVec2 point) const;

    CFastArray<CMwNodRef<CSceneToySeaHoule>> Houles; // none of them null
    bool FieldHouleUncompress = true;                // the first of the two fields is preferred
    float HouleGlobalScale = 1;                      // of heights where there is a field
    float SeaBumpScale = 0.25f;
    GmVec2 SeaBumpScaleUV{ 0.02f, 0.02f };
    float FoamExponant = 1.5f;
    float FoamScaleWorldXZ = 0;
    float CoefMovTexture = 0, MinTextureView = 1500, MaxTextureView = 3000, CoefMinView = 0; // of the sea
    std::unique_ptr<GmField2Base> FieldUncompressed, FieldCompressed; // how much of the swell there is

private:
    void OnHoulesSet(const CFastArray<CMwNodRef<CSceneToySeaHoule>>&);
    float GetFactor(GmVec2 point) const;

    bool m_HasCpuFoam = false;
};
