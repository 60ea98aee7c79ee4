#pragma once

#include "system/fids.h"

// Skins put files and folders of their own in the place of others, by parameters of the current set. These answer what
// stands in, or the given one; the parameters that decided it go into the used set.
CSystemFid& ApplyFidRedirects(CSystemFid& fid, CSystemFidParameters* used = nullptr);
CSystemFids& ApplyFolderRedirects(CSystemFids& folder, CSystemFidParameters* used = nullptr);

CMwNodRef<CMwNod> LoadNodFromFidWithRedirects(CSystemFid& fid);
