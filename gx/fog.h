#pragma once

#include "core/buffer_key.h"
#include "core/gm/gm.h"
#include "core/nod.h"

enum class EGxFogFormula : u32 { None, Exp, Exp2, Linear };
template <> inline constexpr SMwEnum EnumOf<EGxFogFormula> = { "EGxFogFormula", { "None", "Exp", "Exp2", "Linear" } };
enum class EGxFogSpace : u32 { CameraFarZ, World };
template <> inline constexpr SMwEnum EnumOf<EGxFogSpace> = { "EGxFogSpace", { "CameraFarZ", "World" } };

// The fog of a weather or a zone: its colour, and the formula by which it thickens with the distance.
struct SGxFogDesc {
    GmColor Color{ 1, 1, 1 };
    float Start = 0, End = 1, Density = 1;
    bool IsByVertex = false;
    EGxFogFormula Formula = EGxFogFormula::Linear;
    EGxFogSpace Space = EGxFogSpace::CameraFarZ;

    void Archive(CClassicArchive& archive);
};

// The atmosphere of a zone. Only renderers know what its mode and its numbered parameters mean.
class GxFog : public CMwNod {
    MW_CLASS(GxFog, CMwNod)

    bool Enabled = true;
    u32 Mode = 0;
    float FogStart = 0, FogEnd = 50000; // the fog thickens between these distances from the camera
    float FogParam2 = 1, FogParam3 = 0, FogParam4 = 1000, FogParam5 = 1, FogParam6 = 1, FogParam7 = 0, FogParam8 = 1;
};

// Fogs at times of the day, from 0 to 1. After the last one comes the first one again.
class GxFogBlender : public CMwNod {
    MW_CLASS(GxFogBlender, CMwNod)

    void OnArchiveRead() override { Keys.SortByTime(); }

    // Writes the fog for a time of the day into `fog`. If neither key around that time has a fog, only Enabled and Mode
    // are written.
    void Blend(GxFog& fog, float time) const;

    bool Enabled = true;
    u32 Mode = 0;
    CFastBufferKey<SFastKey<CMwNodRef<GxFog>>> Keys;
};
