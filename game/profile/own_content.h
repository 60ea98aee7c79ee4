#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

class CSystemPackDesc;

// What the player himself wears. A file of that name in his folders counts where nothing has the checksum: he has made
// it anew. Null for none.
CSystemPackDesc* FindOwnContent(const SSha256& checksum, const CFastStringInt& name);

void ShowOwnProfile(); // to the others, after he has changed what he wears
