#pragma once

#include "core/nod.h"

// The places of vertices, so that a renderer can skip those out of sight. Nothing creates one yet, but vertex streams
// have a member for it.
class CPlugVisualOctree : public CMwNod {
    MW_CLASS(CPlugVisualOctree, CMwNod)
};
