#pragma once

#include "core/id.h"
#include "core/text/text.h"

class CGameCtnChallenge;

// The media tracker keeps the ghosts that a map's cut scenes show in a file beside it. While a map has not been saved,
// they go by an internal name.
CFastStringInt GetDefaultGhostFileName(std::u16string_view mapName, bool isInternal);
// Marks the ghosts in a file as those of this map: the author's time, which a change of the course takes away.
CMwId GetCourseTag(const CGameCtnChallenge& map);
void KeepDefaultGhosts(std::u16string_view mapName, std::u16string_view newName); // after the map was saved
void DeleteInternalDefaultGhosts();                                               // before another map is edited
