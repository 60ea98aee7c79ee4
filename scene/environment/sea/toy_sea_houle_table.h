#pragma once

#include "core/buffer.h"
#include "core/gm/gm_field.h"
#include "scene/environment/sea/toy_sea_houle.h"

// All swells of a sea. The code that draws the sea and the objects that float on it ask this table how high the water
// stands.
class CSceneToySeaHouleTable : public CMwNod {
    MW_CLASS(CSceneToySeaHouleTable, CMwNod)

    void AddHoule();
    void AppendHoule(CSceneToySeaHoule* houle) { Houles.push_back(houle); }
    // Must be called after swells have been added, or after their textures have changed. Without `withCpuFoam`, a
    // renderer gets the foam as bitmaps.
    void PrepareImages(bool withCpuFoam);

    // Sets the time at which the swells are sampled, or clears it if `startsSampling` is false.
    void SetTime(u32 timeMs, bool startsSampling);
    void SetWindAngle(float angle);
    float GetMaxAmplitude() const;

    // Points are (x, z).
    float GetHeight(GmVec2 point) const;
    float GetAttitudeHeight(GmVec2 point) const; // the height for floating objects: only swells with UsedForAssiette
    SSeaPoint GetHeightAndFoam(GmVec2 point) const;

    CFastArray<CMwNodRef<CSceneToySeaHoule>> Houles; // none of them null
    bool FieldHouleUncompress = true;                // which field is used if both exist; true: FieldUncompressed
    // Multiplies the heights. Has no effect on them while FieldCompressed and FieldUncompressed are null.
    float HouleGlobalScale = 1;
    float SeaBumpScale = 0.25f;
    GmVec2 SeaBumpScaleUV{ 0.02f, 0.02f };
    float FoamExponant = 1.5f;
    float FoamScaleWorldXZ = 0;
    // CSceneToySea::SetHoules copies these values into the sea
    float CoefMovTexture = 0, MinTextureView = 1500, MaxTextureView = 3000, CoefMinView = 0;
    // Null, or factors by which the height of the swell is multiplied at each point of the sea.
    std::unique_ptr<GmField2Base> FieldUncompressed, FieldCompressed;

private:
    void OnHoulesSet(const CFastArray<CMwNodRef<CSceneToySeaHoule>>&);
    float GetFactor(GmVec2 point) const;

    bool m_HasCpuFoam = false;
};
