#pragma once

#include "core/nod.h"

// An octree without any content. Nothing creates one yet, but vertex streams have a member for it.
class CPlugVisualOctree : public CMwNod {
    MW_CLASS(CPlugVisualOctree, CMwNod)
};
