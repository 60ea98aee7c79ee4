#pragma once

#include "core/gm.h"
#include "core/nod.h"

// A node and where it stands within its holder.
template <class T> struct SPlugPlaced {
    CMwNodRef<T> Nod;
    GmIso4 Location;
};
