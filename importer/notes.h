#pragma once

#include "core/text/text.h"

// Tells the artist, on standard error, what standard output does not say: a line that begins with the places that it is
// about, as in `/home/ada/Rock.fbx, node "Door" : ...`. An empty text says nothing.
void Note(std::string_view text);
void Note(std::u16string_view text);

// While one lives, notes are about this place: a file, a node in it, a material of that.
class CNotePlace {
public:
    explicit CNotePlace(CFastString place);
    ~CNotePlace();
    CNotePlace(const CNotePlace&) = delete;

    const CFastString Place;
    const CNotePlace* const Outer;
};
