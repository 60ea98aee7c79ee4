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
// Like WarnOfFailedWrite, but only the end of the run tells the reason, and only names the folder.
void NoteFailedWrite(std::u16string_view path, const SResult& failure);

// Warns of the reason why the present file fails, unless another reason is known already. The end of the run tells the
// reason again, with the names of all files that have failed for it.
void WarnOfFault(std::string_view text);
void NoteFault(std::string_view text); // like WarnOfFault, but only the end of the run tells the reason
const CFastString& GetFault();         // of the present file; empty if none is known
// Warns of a flaw that may make the result useless to the artist, although the present file is converted. The end of
// the run tells the first flaw of each file again.
void WarnOfFlaw(std::string_view text);
void NoteFlaw(std::string_view text); // like WarnOfFlaw, but only the end of the run tells the flaw
// Returns the fault of the present file if it has failed, otherwise its flaw. What is noted then belongs to the next
// file.
CFastString TakeFaultOrFlaw(bool hasFailed);

// While this object lives, warnings begin with its place: a file, a node in the file, or a material of the node.
class CWarningPlace {
public:
    explicit CWarningPlace(std::string_view place);
    ~CWarningPlace();
    CWarningPlace(const CWarningPlace&) = delete;

    const CFastString Place;
    const CWarningPlace* const Outer;
};
