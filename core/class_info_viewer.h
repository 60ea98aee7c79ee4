#pragma once

#include "core/nod.h"

// Stands for a class where an object is needed, and tells the id of this class.
class CMwClassInfoViewer : public CMwNod {
    MW_CLASS(CMwClassInfoViewer, CMwNod)

    u32 GetShownClassId() const { return Shown ? Shown->ClassId : 0xFFFFFFFF; }

    const CMwClassInfo* Shown = nullptr;
};
