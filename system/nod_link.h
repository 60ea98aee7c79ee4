#pragma once

#include "core/archive.h"
#include "core/nod_link.h"

// Names an object that is looked at, not held: it may hold the one that names it.
void DoNodLink(CClassicArchive& archive, CMwNodLinkBase& link);

// Nothing in a file holds itself. What has no place among the file's objects, but is read and written beside them, is
// named here: first while this is done,
class COpenNod {
public:
    explicit COpenNod(const CMwNod* nod); // null: somebody looks at the next one, and does not hold it
    COpenNod(const COpenNod&) = delete;
    ~COpenNod();
};
// then when somebody takes it.
void TakeNod(CClassicArchive& archive, const CMwNod& nod);
