#pragma once

#include "core/text/text.h"

// Tells the artist, on standard error, what standard output does not say: lines that begin with the places that they
// are about, as in `/home/ada/Rock.fbx, node "Door" : ...`, each once for a file. An empty text says nothing.
void Note(std::string_view text);
void Note(std::u16string_view text);

// While it lives, notes are about its place: a file, a node in the file, or a material of the node.
class CNotePlace {
public:
    explicit CNotePlace(std::string_view place);
    ~CNotePlace();
    CNotePlace(const CNotePlace&) = delete;

    const CFastString Place;
    const CNotePlace* const Outer;
};
