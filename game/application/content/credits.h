#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Loads the text of the credits, in `language` or else in English. A file of the user comes before the game's own.
// Returns null if there is none.
CMwNodRef<CPlugFileText> LoadCreditsText(const CFastString& language);
