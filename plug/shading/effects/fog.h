#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"

// How dense a fog is, and its colour.
struct SFogMatter {
    float Density = 0.001f;
    GmColor ColorLinear{ 1, 1, 1 };

    void Archive(CClassicArchive& archive);
};

class CPlugFogMatter : public CPlug {
    MW_CLASS(CPlugFogMatter, CPlug)

    SFogMatter Matter;
};

// A region filled with fog. MatterId names one of the weather's matters, CFuncDayTime::FogMatters. Without an id, the
// region has a matter of its own.
class CPlugFogVolume : public CPlug {
    MW_CLASS(CPlugFogVolume, CPlug)

    CMwId MatterId;
    CMwNodRef<CPlugFogMatter> Matter;
};

class CPlugFogVolumeBox : public CPlugFogVolume {
    MW_CLASS(CPlugFogVolumeBox, CPlugFogVolume)

    float OffsetMinY = 0, OffsetMaxY = 8;
};
