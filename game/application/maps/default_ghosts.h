#pragma once

#include "core/id.h"
#include "core/text/text.h"

class CGameCtnChallenge;

// The media tracker keeps the ghosts that a map's cut scenes show in a file beside it. While a map has not been saved,
// they go by an internal name.
CFastStringInt GetDefaultGhostFileName(std::u16string_view mapName, bool isInternal);
CMwId GetCourseTag(CGameCtnChallenge& map); // of its ghosts: another map may have its name
void KeepDefaultGhosts(std::u16string_view mapName, std::u16string_view newName); // after the map was saved
void DeleteInternalDefaultGhosts();                                               // before another map is edited
