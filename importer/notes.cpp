#include "importer/notes.h"

#include "core/log.h"

#include <algorithm>

static const CNotePlace* s_Innermost = nullptr;

CNotePlace::CNotePlace(CFastString place) : Place(std::move(place)), Outer(std::exchange(s_Innermost, this)) {}

CNotePlace::~CNotePlace() { s_Innermost = Outer; }

void Note(std::string_view text)
{
    CFastString line(text);
    std::ranges::replace(line, '\r', ' ');
    std::ranges::replace(line, '\n', ' ');
    line.erase(line.find_last_not_of(' ') + 1);
    if (line.empty()) return;
    CFastString places;
    for (const CNotePlace* place = s_Innermost; place; place = place->Outer)
        places = place->Place + (places.empty() ? " : " : ", ") + places;
    Log(places + line);
}

void Note(std::u16string_view text) { Note(ToUtf8(text)); }
