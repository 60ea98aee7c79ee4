#pragma once

#include "core/gm/gm.h"
#include "curve/func.h"

// A round patch of stronger or weaker wind. It appears, drifts and fades, again and again. Lengths are measured in
// tiles of CFuncPuffLull, except in Display.
struct SPuffLullCell {
    GmVec2 Start;
    float Radius = 0;
    float RelativeWindChange = 0; // at the centre, the wind is multiplied by 1 + Fade * RelativeWindChange
    float Speed = 0;              // in tiles per ms
    u32 PeriodMs = 1;

    // A patch as it is now. Patches drift in one of eight directions. Wind and Display hold two patches each: one for
    // the direction nearest to the wind's, one for the second nearest.
    struct SPatch {
        float Fade = 0;
        GmVec2 Pos;
        float RadiusOrWidth = 0;
    };
    std::array<SPatch, 2> Wind = {};    // for the wind itself, in tiles; the size is a radius
    std::array<SPatch, 2> Display = {}; // for drawing, in units of the world; the size is a width
};

// Gusts and calms, in a square tile that repeats over the water.
class CFuncPuffLull : public CFunc {
    MW_CLASS(CFuncPuffLull, CFunc)

    enum EPatchUse { kWind, kDisplay };

    void OnArchiveRead() override { SetTileSizeInWorld(TileSizeInWorld); }
    void SetTileSizeInWorld(float size);

    void UpdateCells(u32 timeMs, EPatchUse use, float windAngle);
    float GetWindFactor(GmVec2 point) const;

    std::vector<SPuffLullCell> Puffs, Lulls; // not in files

    float TileSizeInWorld = 1000;
    float PuffWDMax = 0.25f, LullWDMax = 0.4f; // the wind's factor stays between 1 - LullWDMax and 1 + PuffWDMax
    // What Puffs and Lulls should be like. No code here creates puffs or lulls: that is left to a game.
    u32 GenCount = 10;
    float GenPuffRatio = 0.5f;
    GmVec2 GenSize{ 200, 300 };
    float GenPuffWDMin = 0.3f, GenPuffWDMax = 0.5f, GenLullWDMin = 0.5f, GenLullWDMax = 0.7f;
    u32 GenLifeTimeMinMs = 60'000, GenLifeTimeMaxMs = 120'000;
    float BlendPuff = 0.28f, BlendLull = 0.13f; // how opaque puffs and lulls are drawn
    // How early the patches of the second nearest direction fade in while the wind turns away from the nearest one: 0
    // never, 1 at once.
    float Combine2nd8th = 0.5f;
    CMwNodRef<CPlugMaterial> MaterialPuff, MaterialLull;

private:
    CFastString GetLifeTimeMin() const;
    CFastString GetLifeTimeMax() const;
    void SetLifeTimeMin(const CFastString& text);
    void SetLifeTimeMax(const CFastString& text);
    void ArchiveParams(CClassicArchive& archive);
    void ReadOldBitmapAndParams(CClassicArchive& archive);
};

// Returns a shader that darkens what lies behind a puff, or lightens what lies behind a lull. The colour of a vertex
// says how much.
CMwNodRef<CPlugShaderApply> MakePuffLullShader(bool isPuff);

// Wraps the distance between two points along one axis, in tiles, to the range from -0.5 to below 0.5.
float WrapHalf(float value);
