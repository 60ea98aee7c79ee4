#pragma once

#include "core/archive.h"
#include "core/nod_link.h"

// Names an object that is looked at, not held: it may hold the one that names it.
void DoNodLink(CClassicArchive& archive, CMwNodLinkBase& link);
