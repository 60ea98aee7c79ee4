#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"

class CGameCtnMediaContext;

// Shows `picture` over the view until the user presses a key. Returns false if that key is Escape: the user does not
// want the picture.
CMwRoutineOf<bool> PreviewPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CPlugBitmap> picture);
