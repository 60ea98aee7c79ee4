#pragma once

#include "core/gm/gm_2d.h"

class CHmsCamera;

// These functions set the part of the screen that a camera draws into, or that its projection covers. If the camera is
// in a viewport, its projection takes the matching shape.
void SetDrawRect(CHmsCamera& camera, const GmRect& rect);
void SetFovRect(CHmsCamera& camera, const GmRect& rect);
