#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

class CSystemPackDesc;

// Returns the pack that the local player has chosen, such as a skin. If the file called `name` has another checksum by
// now, the pack of this file is returned all the same, because the player may have made the file anew. If there is no
// such file, the CSystemPackDesc that is returned has no file. Returns null if nothing is chosen.
CSystemPackDesc* GetOrCreateOwnPackDesc(const SSha256& checksum, const CFastStringInt& name);

void PublishLocalPlayer(); // shows the other players a new skin or picture of the local player
