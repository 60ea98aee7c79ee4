#pragma once

#include "core/gm/gm.h"
#include "curve/func.h"

// A round patch of more or less wind. It is born, drifts and fades, again and again. Lengths count in tiles.
struct SPuffLullCell {
    GmVec2 Start;
    float Radius = 0;
    float Strength = 0; // added to the wind's factor at its centre
    float Speed = 0;    // per ms
    u32 PeriodMs = 1;

    // Cells drift in one of eight directions: here in the one nearest to the wind's, and in the second nearest.
    struct SPatch {
        float Fade = 0;
        GmVec2 Pos;
        float Size = 0;
    };
    std::array<SPatch, 2> Wind = {};    // by its radius
    std::array<SPatch, 2> Display = {}; // by its width, and in the world's units
};

// Gusts and calms, in a square tile that repeats over the water.
class CFuncPuffLull : public CFunc {
    MW_CLASS(CFuncPuffLull, CFunc)

    enum ESet { kWind, kDisplay };

    void OnArchiveRead() override { SetTileSizeInWorld(TileSizeInWorld); }
    void SetTileSizeInWorld(float size);

    void UpdateCells(u32 timeMs, ESet set, float windAngle);
    float GetWindFactor(GmVec2 point) const;

    std::vector<SPuffLullCell> Puffs, Lulls; // not in files

    float TileSizeInWorld = 1000;
    float PuffWDMax = 0.25f, LullWDMax = 0.4f; // how far the factor gets from 1 at most
    // For whoever makes the cells.
    u32 GenCount = 10;
    float GenPuffRatio = 0.5f;
    GmVec2 GenSize{ 200, 300 };
    float GenPuffWDMin = 0.3f, GenPuffWDMax = 0.5f, GenLullWDMin = 0.5f, GenLullWDMax = 0.7f;
    u32 GenLifeTimeMinMs = 60'000, GenLifeTimeMaxMs = 120'000;
    float BlendPuff = 0.28f, BlendLull = 0.13f; // how opaque they are shown
    float Combine2nd8th = 0.5f;                 // over how much of the way to it the second direction comes in
    CMwNodRef<CPlugMaterial> MaterialPuff, MaterialLull;

private:
    CFastString GetLifeTimeMin() const;
    CFastString GetLifeTimeMax() const;
    void SetLifeTimeMin(const CFastString& text);
    void SetLifeTimeMax(const CFastString& text);
    void ArchiveParams(CClassicArchive& archive);
    void ReadFormerBitmap(CClassicArchive& archive);
};

// The same place of the tile, from -0.5 to below 0.5.
float WrapHalf(float value);
