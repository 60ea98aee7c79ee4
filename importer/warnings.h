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

// Notes what is wrong with the present file, and what the artist can do. The end of the run tells it with the names of
// all files that have the same fault. Only the first note of a file counts, because it comes from where the fault was
// found.
void NoteFault(std::string_view text);
void NoteFault(std::u16string_view text);
void WarnOfFault(std::string_view text); // tells it at once, too, unless the file has a note already
CFastString TakeFault();                 // returns the note, and ends the file

// While this object lives, warnings begin with its place: a file, a node in the file, or a material of the node.
class CWarningPlace {
public:
    explicit CWarningPlace(std::string_view place);
    ~CWarningPlace();
    CWarningPlace(const CWarningPlace&) = delete;

    const CFastString Place;
    const CWarningPlace* const Outer;
};
