#pragma once

#include "core/text/text.h"
#include "platform/result.h"

// Writes warnings for the artist to standard error: lines that begin with the places that they are about, as in
// `/home/ada/Rock.fbx, node "Door" : ...`, each once for a file. If a run has told the same text of another place
// already, only its first words are written. Writes nothing if the text is empty.
void Warn(std::string_view text);
void Warn(std::u16string_view text);
void ForgetWarnings(); // for the next run, which tells each text in full once
// Writes to standard error why a file or folder could not be written. The lines on standard output lack the reason,
// because other programs read them.
void WarnOfFailedWrite(std::u16string_view path, const SResult& failure);

// These are told at the end of the run again, with the names of all files that have the same. Only the first of each
// kind counts for a file, because it comes from where the matter was found.
void WarnOfFlaw(std::string_view text);      // the file is converted, but the artist will not want the result
void WarnOfFault(std::string_view text);     // the file fails, for this reason; not told if another reason is known
void NoteFault(std::string_view text);       // the same, but only told at the end
CFastString TakeFaultOrFlaw(bool hasFailed); // ends the file

// While this object lives, warnings begin with its place: a file, a node in the file, or a material of the node.
class CWarningPlace {
public:
    explicit CWarningPlace(std::string_view place);
    ~CWarningPlace();
    CWarningPlace(const CWarningPlace&) = delete;

    const CFastString Place;
    const CWarningPlace* const Outer;
};
