#pragma once

#include "platform/types.h"

// Convert single channels between linear light, from 0 to 1, and sRGB, from 0 to 1 or as a byte. For whole colours, see
// GmColor.
float SrgbToLinear(float c);
float LinearToSrgb(float c);
float SrgbByteToLinear(u8 c);
u8 LinearToSrgbByte(float c);
