#pragma once

#include "core/id.h"
#include "plug/file/bitmap.h"

// A bitmap, the name by which a program or a shader knows it, and how it is sampled.
class CPlugBitmapSampler : public CPlug {
    MW_CLASS(CPlugBitmapSampler, CPlug)

    enum EFiltering : u32 { Point, Bilinear };
    struct SFlags {
        bool HasFixedLodBias : 1 = false;
        bool UseBitmapDefaults : 1 = true; // filtering and addressing come from the bitmap
        bool SrgbToLinear : 1 = false;
        bool IsInternal : 1 = false;
        bool SynchNameWithShader : 1 = false;
        u32 Unused : 27 = 0;
    };

    CMwId* GetIdPtr() override { return &Name; }
    // Applies the load parameters that have the name of this sampler: they can give it another bitmap, or skip it.
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;
    // Takes a bitmap, or an image. An image without a bitmap gets one with the settings of the present bitmap.
    void SetBitmapFromNod(CMwNod& nod);

    CMwId Name;
    CMwNodRef<CPlugBitmap> Bitmap;
    EFiltering WantedFiltering = Bilinear;
    EPlugTexAddress TexAddressU = {}, TexAddressV = {}, TexAddressW = {};
    float FixedLodBias = 0;
    SFlags Flags;
    bool IsSkipped = false; // the parameters of a load ask GPU programs to do without this sampler
};
