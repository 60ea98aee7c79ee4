#pragma once

#include "core/buffer.h"
#include "plug/plug.h"

// Objects that are kept in one file. Nothing here reads them.
class CPlugMaterialPack : public CPlug {
    MW_CLASS(CPlugMaterialPack, CPlug)

    CFastBuffer<CMwNodRef<CMwNod>> Nodes;
    u32 Value0 = 4096, Value1 = 4096;
};
