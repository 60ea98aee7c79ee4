#pragma once

#include "core/nod.h"

// Shows a class as an object.
class CMwClassInfoViewer : public CMwNod {
    MW_CLASS(CMwClassInfoViewer, CMwNod)

    u32 GetShownClassId() const { return Shown ? Shown->ClassId : 0xFFFFFFFF; }

    const CMwClassInfo* Shown = nullptr;
};
