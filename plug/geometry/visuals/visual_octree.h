#pragma once

#include "core/nod.h"

// Where vertices lie, so that a renderer may leave out those out of sight. Nothing makes one yet; members refer to it.
class CPlugVisualOctree : public CMwNod {
    MW_CLASS(CPlugVisualOctree, CMwNod)
};
