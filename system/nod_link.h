#pragma once

#include "core/archive.h"
#include "core/nod_link.h"

// Reads or writes a link to an object. The link does not hold the object, so the object may hold the one that has the
// link.
void DoNodLink(CClassicArchive& archive, CMwNodLinkBase& link);

// No object in a file may hold itself. DoNodPtr of the archive sees to that. Code that reads or writes an object in
// another way must report it: by a COpenNod while its data is read or written, and by NoteHeldNodOrFail when another
// object takes it.
class COpenNod {
public:
    // `nod` is null while a CMwNodLink is read or written. The link does not hold its object, so the linked object may
    // hold the one that has the link.
    explicit COpenNod(const CMwNod* nod);
    COpenNod(const COpenNod&) = delete;
    ~COpenNod();
};
// Reports that the innermost open object holds `nod`. If an object holds itself by this, reading throws and writing
// fails.
void NoteHeldNodOrFail(CClassicArchive& archive, const CMwNod& nod);
