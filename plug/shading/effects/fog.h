#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"

// What fog is made of.
struct SFogMatter {
    float Density = 0.001f;
    GmColor ColorLinear{ 1, 1, 1 };

    void Archive(CClassicArchive& archive);
};

class CPlugFogMatter : public CPlug {
    MW_CLASS(CPlugFogMatter, CPlug)

    SFogMatter Matter;
};

// A region that holds a matter: one that others know by its id, or one of its own.
class CPlugFogVolume : public CPlug {
    MW_CLASS(CPlugFogVolume, CPlug)

    CMwId MatterId;
    CMwNodRef<CPlugFogMatter> Matter;
};

class CPlugFogVolumeBox : public CPlugFogVolume {
    MW_CLASS(CPlugFogVolumeBox, CPlugFogVolume)

    float OffsetMinY = 0, OffsetMaxY = 8;
};
