#pragma once

#include "core/nod.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/quality.h"

// All that one computation of light maps is told. The light map that it is part of stores what files keep of it.
class CHmsLightMapParam : public CMwNod {
    MW_CLASS(CHmsLightMapParam, CMwNod)

    enum EOnlyIndirectDir0Mode : s32 { kNever, kByDay, kAlways };

    // Chooses switches and sample counts by the parameters of a load, and notes in the target those that it has read.
    void SetFromLoadParameters(const CSystemFidParameters& source, CSystemFidParameters& target, bool threeDirTargets,
                               bool withLightIndex);
    bool IsOnlyIndirectDir0() const; // the first directional light gives only its bounces
    u32 GetAmbientSampleCount(EHmsLightMapQuality quality) const;

    CMwNodRef<CHmsLightMapMood> Mood;

    // The atlases.
    u32 MapSize = 2048; // in texels, of both sides
    float WantedTexelByMeter = 8;
    u32 OutsideBlockMode = 0; // unless it is 1, a cache must have used outside blocks
    CMwNodRef<CHmsLightMapAlloc> Alloc;
    std::unique_ptr<CHmsLightMapAllocT3> AllocT3, AllocT3SH, AllocT3Sprite; // each made on its first use

    // The samples.
    u32 LAmbQ = 32, LDirQ = 25, LPntQ = 25; // for the ambient, each directional and each point light
    u32 SsaaFactor = 3;                     // per axis
    bool UpperHemisphereOnly = false;       // directions are folded up
    bool SunDiscDownward = false;           // those within the sun's disc are folded down
    bool IsAmbientHeavy = false;            // more than 3072 ambient samples

    // The light.
    bool IsNight = false;
    EOnlyIndirectDir0Mode OnlyIndirectDir0Mode = kNever;
    bool UseAltLightColor = true;
    u32 ShWindowKind = 1;         // over the spherical harmonics of a light's colour; 0: none
    u32 ComputeTimeSeconds = 250; // the scene's clock stands there meanwhile

    // The passes.
    bool AmbientDomePassFlag = false, DirectPassFlag = true;
    bool RenderSolidFlag = false; // several lights are accumulated at once
    bool PeelContextFlag = true, IndirectPeelFlag = false, PeelPrePassFlag = true;
    bool ComputeLightIndex = false;

    // The result.
    bool IsBump = false;   // it knows where the light comes from
    bool SkipTyTz = false; // but in the compact form, without the three directional targets
    u32 BumpNorm = 1;      // those are combined by 1/3; 0: by its root
    bool IsHdr = false;
    bool AmbDirOccAsRedGreen = false; // ambient and directional occlusion in place of a colour
    bool IsSpriteLDirInAlpha = false;
    u32 CompressMode = 0;
    bool DdsCompressFlag = false;
};
