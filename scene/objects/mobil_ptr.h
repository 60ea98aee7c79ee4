#pragma once

#include "core/nod.h"

class CClassicArchive;

// Reads or writes a reference to a mobil. A mobil that was copied from a model is stored as that model and what has
// changed since. With `useTable`, such a copy is stored only once: later references store its place in the archive's
// table of mobils.
void DoMobilPtr(CClassicArchive& archive, CMwNodRef<CSceneMobil>* mobil, bool useTable);
