/*
 * Keeps a chain of places and puts their names before every line of a note. Constructing a place
 * pushes it and destroying it restores the one outside it, so places must end in the reverse order
 * of their beginning. The set of told lines is shared by the whole chain and emptied when the
 * outermost place ends.
 */
#include "importer/notes.h"

#include "core/log.h"
#include "core/text/foreign_text.h"

#include <algorithm>
#include <set>

static const CNotePlace* s_Innermost = nullptr;
static std::set<CFastString> s_Told; // notes about the present file

// Turns a text into one line of UTF-8. Names in it are as other programs wrote them.
static CFastString ToOneLine(std::string_view text)
{
    CFastString line = ToUtf8(FromForeignText(text));
    std::ranges::replace_if(
        line, [](char c) { return u8(c) < ' '; }, ' ');
    line.erase(line.find_last_not_of(' ') + 1);
    return line;
}

CNotePlace::CNotePlace(std::string_view place) : Place(ToOneLine(place)), Outer(std::exchange(s_Innermost, this)) {}

CNotePlace::~CNotePlace()
{
    s_Innermost = Outer;
    if (!Outer) s_Told.clear();
}

void Note(std::string_view text)
{
    CFastString places;
    // Walks from the innermost place outwards and prepends each, so Door within Rock.fbx gives
    // "Rock.fbx, Door : ".
    for (const CNotePlace* place = s_Innermost; place; place = place->Outer)
        places = place->Place + (places.empty() ? " : " : ", ") + places;
    while (!text.empty()) {
        const size_t end = std::min(text.find("\r\n"), text.size());
        const CFastString line = ToOneLine(text.substr(0, end));
        if (!line.empty() && (!s_Innermost || s_Told.insert(places + line).second)) Log(places + line);
        text.remove_prefix(std::min(end + 2, text.size()));
    }
}

void Note(std::u16string_view text) { Note(ToUtf8(text)); }
