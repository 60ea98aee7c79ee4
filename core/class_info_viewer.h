#pragma once

#include "core/nod.h"

// Stands for the class `Shown` where an object is needed, and tells tools the id of that class.
class CMwClassInfoViewer : public CMwNod {
    MW_CLASS(CMwClassInfoViewer, CMwNod)

    u32 GetShownClassId() const { return Shown ? Shown->ClassId : 0xFFFFFFFF; }

    const CMwClassInfo* Shown = nullptr;
};
