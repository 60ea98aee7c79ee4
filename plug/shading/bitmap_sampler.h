#pragma once

#include "core/id.h"
#include "plug/file/bitmap.h"

// A bitmap under the name that a program or a shader knows it by, and how it is sampled.
class CPlugBitmapSampler : public CPlug {
    MW_CLASS(CPlugBitmapSampler, CPlug)

    enum EFiltering : u32 { Point, Bilinear };
    struct SFlags {
        bool HasFixedLodBias : 1 = false;
        bool UseBitmapDefaults : 1 = true; // filtering and addressing are the bitmap's
        bool SrgbToLinear : 1 = false;
        bool IsInternal : 1 = false;
        bool SynchNameWithShader : 1 = false;
        u32 Unused : 27 = 0;
    };

    CMwId* GetIdPtr() override { return &Name; }
    // A load can give the sampler of a name another bitmap, or do without it.
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;
    void SetBitmapFromNod(CMwNod& nod); // a bitmap, or an image that is then shown as the present one is

    CMwId Name;
    CMwNodRef<CPlugBitmap> Bitmap;
    EFiltering WantedFiltering = Bilinear;
    EPlugTexAddress TexAddressU = {}, TexAddressV = {}, TexAddressW = {};
    float FixedLodBias = 0;
    SFlags Flags;
    bool IsSkipped = false; // by the load: the programs do without it if they can
};
