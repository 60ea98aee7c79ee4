#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"

class CGameCtnMediaContext;

// Shows the picture over the whole view until its user presses a key. False: he does not want it.
CMwRoutineOf<bool> PreviewPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CPlugBitmap> picture);
