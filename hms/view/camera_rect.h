#pragma once

#include "core/gm/gm_2d.h"

class CHmsCamera;

// The part of the screen that a camera draws into, or that its projection covers: with its shape from then on.
void SetDrawRect(CHmsCamera& camera, const GmRect& rect);
void SetFovRect(CHmsCamera& camera, const GmRect& rect);
