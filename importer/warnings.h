#pragma once

#include "core/text/text.h"
#include "platform/result.h"

// Writes warnings for the artist to standard error: lines that begin with the places that they are about, as in
// `/home/ada/Rock.fbx, node "Door" : ...`, each once for a file. Writes nothing if the text is empty.
void Warn(std::string_view text);
void Warn(std::u16string_view text);
// Writes to standard error why a file or folder could not be written. The lines on standard output lack the reason,
// because other programs read them.
void WarnOfFailedWrite(std::u16string_view path, const SResult& failure);

// While this object lives, warnings begin with its place: a file, a node in the file, or a material of the node.
class CWarningPlace {
public:
    explicit CWarningPlace(std::string_view place);
    ~CWarningPlace();
    CWarningPlace(const CWarningPlace&) = delete;

    const CFastString Place;
    const CWarningPlace* const Outer;
};
