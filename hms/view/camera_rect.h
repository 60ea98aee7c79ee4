#pragma once

#include "core/gm/gm_2d.h"

class CHmsCamera;

// SetDrawRect sets the part of the screen that a camera draws into. SetFovRect sets the part that its projection covers
// if FovRectEnable is set. If the camera is in a viewport, its projection takes the matching shape.
void SetDrawRect(CHmsCamera& camera, const GmRect& rect);
void SetFovRect(CHmsCamera& camera, const GmRect& rect);
