#pragma once

#include "core/id.h"
#include "core/text/text.h"
#include "platform/result.h"

class CGameCtnChallenge;

// Returns the name of the file with the ghost that a map's cut scenes show.
CFastStringInt GetDefaultGhostFileName(std::u16string_view mapName, bool isForEditedMap);
// Returns the GhostTag of ghosts that were driven on the map's present course, and not on a former one. The tag is the
// author's time, because the map loses this time together with its validation.
CMwId GetCourseTag(const CGameCtnChallenge& map);
// Returns the map's name behind the path of its folder, such as "Maps\Cup\Oasis". A saved map also keeps its ghosts
// under this name, because other maps may have the same name in other folders.
CFastStringInt GetNameWithFolders(const CGameCtnChallenge& map);
// Copies the map's ghost to the files that are named after `map`. Must be called after the map was saved. `formerName`
// and `formerNameWithFolders` are the names that the map had before the save.
SResult KeepDefaultGhosts(std::u16string_view formerName, std::u16string_view formerNameWithFolders,
                          const CGameCtnChallenge& map);
void DeleteInternalDefaultGhosts(); // must be called before another map is edited
