#pragma once

#include "core/nod.h"

class CClassicArchive;

// A mobil as others refer to it. One that was copied from a model is stored as that model and what has changed since;
// with the archive's table of mobils it stands there once, and from then on by its place in the table.
void DoMobilPtr(CClassicArchive& archive, CMwNodRef<CSceneMobil>* mobil, bool useTable);
