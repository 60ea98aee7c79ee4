#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// The text that the credits roll, in that language or else in English. What the user has comes first. Null for none.
CMwNodRef<CPlugFileText> LoadCreditsText(const CFastString& language);
