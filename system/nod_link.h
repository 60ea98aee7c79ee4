#pragma once

#include "core/archive.h"
#include "core/nod_link.h"

// Reads or writes a link to an object. The link does not hold the object, so the object may hold the one that has the
// link.
void DoNodLink(CClassicArchive& archive, CMwNodLinkBase& link);

// No object in a file may hold itself, not even through other objects. DoNodPtr of the archive checks this. Code that
// reads or writes an object without DoNodPtr has to help: it keeps a COpenNod while it reads or writes the object's
// data, and calls NoteHeldNodOrFail whenever another object takes this one.
class COpenNod {
public:
    // `nod` is null while a CMwNodLink is read or written, because a link does not hold its object. The linked object
    // may therefore hold the one that has the link.
    explicit COpenNod(const CMwNod* nod);
    COpenNod(const COpenNod&) = delete;
    ~COpenNod();
};
// Reports that `nod` is held by the object of the newest living COpenNod. If an object then holds itself, reading
// throws and writing fails.
void NoteHeldNodOrFail(CClassicArchive& archive, const CMwNod& nod);
