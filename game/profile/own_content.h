#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

class CSystemPackDesc;

// Returns a content that the local player has chosen, such as a skin. If no file has the checksum, a file of that name
// in the user's folders counts, because the player may have made it anew. If there is none either, the content has no
// file. Returns null if nothing is chosen.
CSystemPackDesc* FindOwnContent(const SSha256& checksum, const CFastStringInt& name);

void PublishLocalPlayer(); // shows the other players a new skin or picture of the local player
