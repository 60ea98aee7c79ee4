#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"

#include <array>

// How copies of a picture are scattered over the lens, as dirt.
class CPlugFxLensDirtGen : public CMwNod {
    MW_CLASS(CPlugFxLensDirtGen, CMwNod)

    CMwId* GetIdPtr() override { return &AtlasId; }

    CMwId AtlasId;
    u32 Count = 100;
    float ScreenSizeYMin = 0.02f, ScreenSizeYMax = 0.05f;
    float Intens_Min = 0.5f, Intens_Max = 1;
};

struct SPlugFxLensFlare {
    CMwId Id;
    std::array<float, 6> Params{};
};

struct SPlugFxLensDirtSprite {
    CMwId AtlasId;
    float X, Y;             // the screen reaches from -1 to 1
    float SinSize, CosSize; // the size, times the sine and the cosine of the sprite's angle
    float Intensity;
    GmColor Tint{ 1, 1, 1 };
};

// What lights and dirt do to a camera's picture.
class CPlugFxLensFlareArray : public CPlug {
    MW_CLASS(CPlugFxLensFlareArray, CPlug)

    void OnArchiveRead() override { GenerateDirt(); }
    void GenerateDirt(); // gives the same sprites each time

    CMwNodRef<CPlugBitmap> Bitmap; // the bitmap whose atlas has the pictures
    float DirtParamA = 50, DirtParamB = 1;
    std::vector<SPlugFxLensFlare> Flares;
    std::vector<CMwNodRef<CPlugFxLensDirtGen>> DirtGens;
    std::vector<SPlugFxLensDirtSprite> DirtSprites;
};
