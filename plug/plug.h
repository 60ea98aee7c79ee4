#pragma once

#include "core/nod.h"

// Base of the resources.
class CPlug : public CMwNod {
    MW_CLASS(CPlug, CMwNod)
};
