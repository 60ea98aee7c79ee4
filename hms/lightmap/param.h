#pragma once

#include "core/nod.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/quality.h"

// The parameters by which a light map is computed. Files hold some of them, in the chunks of the CHmsLightMap that this
// object belongs to.
class CHmsLightMapParam : public CMwNod {
    MW_CLASS(CHmsLightMapParam, CMwNod)

    enum EOnlyIndirectDir0Mode : s32 { kNever, kByDay, kAlways };

    // Sets switches and numbers of samples by `source`, the parameters with which the file of the light map is loaded.
    // Notes in `used` which of them it has read.
    void SetFromLoadParameters(const CSystemFidParameters& source, CSystemFidParameters& used, bool hasThreeDirTargets,
                               bool hasLightIndexMaps);
    bool IsOnlyIndirectDir0() const; // whether surfaces get the sun's light only by reflection from other surfaces
    u32 GetAmbientSampleCount(EHmsLightMapQuality quality) const;

    CMwNodRef<CHmsLightMapMood> Mood;

    // The atlases.
    u32 MapSize = 2048; // the length of each side in texels
    float WantedTexelByMeter = 8;
    u32 OutsideBlockMode = 0; // 1: stored light can be valid even if its OutsideBlockCountX or Y is 0
    CMwNodRef<CHmsLightMapAlloc> Alloc;
    // AllocT3 and AllocT3SH are made on their first use. AllocT3Sprite is null unless sprites have places in their own
    // atlas.
    std::unique_ptr<CHmsLightMapAllocT3> AllocT3, AllocT3SH, AllocT3Sprite;

    // LAmbQ is the number of samples for the ambient light, unless UsePeeledIndirect() is true. Lower qualities take
    // fewer samples. LDirQ and LPntQ belong to directional and point lights, but do not set how many samples these
    // have. Stored light may be refused if it was made with lower values.
    u32 LAmbQ = 32, LDirQ = 25, LPntQ = 25;
    u32 SsaaFactor = 3; // samples of a texel along each axis; no code uses it
    // Directions for the sky's light that point down are mirrored upwards, unless UsePeeledIndirect() is true.
    bool UpperHemisphereOnly = false;
    bool SunDiscDownward = false; // directions within the sun's disc that point up are mirrored downwards
    bool IsAmbientHeavy = false;  // more than 3072 ambient samples

    // Settings for the light.
    bool IsNight = false;
    EOnlyIndirectDir0Mode OnlyIndirectDir0Mode = kNever;
    bool UseAltLightColor = true;
    u32 ShWindowKind = 1; // the kind of window that weakens the higher bands of a light's spherical harmonics; 0: none
    u32 ComputeTimeSeconds = 250; // the time at which the scene's clock stands during a computation

    // The passes of the computation.
    bool AmbientDomePassFlag = false, DirectPassFlag = true; // no code here uses them
    bool RenderSolidFlag = false;                            // no code here uses it
    bool PeelContextFlag = true, IndirectPeelFlag = false, PeelPrePassFlag = true;
    bool ComputeLightIndex = false;

    // What the computed light map holds.
    bool IsBump = false; // the result knows from where the light comes
    // true: instead of an image for each of the three directions, keeps their mean and the share of each
    bool SkipTyTz = false;
    u32 BumpNorm = 1; // 1: the sum of the images for the three directions is divided by 3; 0: by the root of 3
    bool IsHdr = false;
    // Stores ambient occlusion in red and directional occlusion in green, in place of a colour.
    bool AmbDirOccAsRedGreen = false;
    bool IsSpriteLDirInAlpha = false;
    u32 CompressMode = 0;
    bool DdsCompressFlag = false;
};
