#pragma once

#include "core/nod.h"

// Tells tools the id of the class `Shown`. No code sets `Shown`, so the id is always 0xFFFFFFFF.
class CMwClassInfoViewer : public CMwNod {
    MW_CLASS(CMwClassInfoViewer, CMwNod)

    u32 GetShownClassId() const { return Shown ? Shown->ClassId : 0xFFFFFFFF; }

    const CMwClassInfo* Shown = nullptr;
};
