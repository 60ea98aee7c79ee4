#pragma once

#include "system/fids.h"

// Parameters of the current set, such as those of a skin, can put other files and folders in the place of some. These
// functions return what takes the place of the given file or folder, or that itself. The parameters that decided this
// go into `used`.
CSystemFid& ApplyFidRedirects(CSystemFid& fid, CSystemFidParameters* used = nullptr);
CSystemFids& ApplyFolderRedirects(CSystemFids& folder, CSystemFidParameters* used = nullptr);

CMwNodRef<CMwNod> LoadNodFromFidWithRedirects(CSystemFid& fid);
