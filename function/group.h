#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"

// An entry of a CFuncGroup. It has only a name.
class CFuncGroupElem : public CMwNod {
    MW_CLASS(CFuncGroupElem, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
};

class CFuncGroup : public CMwNod {
    MW_CLASS(CFuncGroup, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    CFastBuffer<CMwNodRef<CFuncGroupElem>> Elems;

private:
    u32 m_UnknownValue = 0;
};
