#pragma once

#include "system/fids.h"

// Skins put their own files and folders in the place of others, by parameters of the current set. These functions
// return what takes the place of the given file or folder, or that itself. The parameters that decided this go into
// `used`.
CSystemFid& ApplyFidRedirects(CSystemFid& fid, CSystemFidParameters* used = nullptr);
CSystemFids& ApplyFolderRedirects(CSystemFids& folder, CSystemFidParameters* used = nullptr);

CMwNodRef<CMwNod> LoadNodFromFidWithRedirects(CSystemFid& fid);
