#pragma once

#include "system/fids.h"

// Parameters of the current set, such as those of a skin, can replace files and folders. These functions return what
// replaces the given file or folder, or the given one if nothing does. The parameters that decided this go into `used`.
CSystemFid& ApplyFidRedirects(CSystemFid& fid, CSystemFidParameters* used = nullptr);
CSystemFids& ApplyFolderRedirects(CSystemFids& folder, CSystemFidParameters* used = nullptr);

SMwNodResult<CMwNod> LoadNodFromFidWithRedirects(CSystemFid& fid);
