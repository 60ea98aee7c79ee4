#pragma once

#include "core/id.h"
#include "core/text/text.h"

class CGameCtnChallenge;

// Returns the name of the file with the ghost that a map's cut scenes show.
CFastStringInt GetDefaultGhostFileName(std::u16string_view mapName, bool isForEditedMap);
// Returns the GhostTag of runs on the map's present course: the author's time, which is deleted when the map loses its
// validation.
CMwId GetCourseTag(const CGameCtnChallenge& map);
// Returns the name of the map with the folders of its file. A saved map also keeps its ghosts under this name, because
// other maps may have the same name in other folders.
CFastStringInt GetNameWithFolders(const CGameCtnChallenge& map);
// Copies the map's ghost to the files that are named after `map`. Must be called after the map was saved. `formerName`
// and `formerNameWithFolders` are the names that the map had before the save.
void KeepDefaultGhosts(std::u16string_view formerName, std::u16string_view formerNameWithFolders,
                       const CGameCtnChallenge& map);
void DeleteInternalDefaultGhosts(); // must be called before another map is edited
