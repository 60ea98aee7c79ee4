#pragma once

#include "core/gm/gm_2d.h"

class CHmsCamera;

// These set the part of the screen that a camera draws into, or that its projection covers. The projection takes the
// shape of that part.
void SetDrawRect(CHmsCamera& camera, const GmRect& rect);
void SetFovRect(CHmsCamera& camera, const GmRect& rect);
