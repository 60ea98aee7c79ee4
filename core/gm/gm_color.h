#pragma once

#include "platform/types.h"

// Single channels between linear light and sRGB, both from 0 to 1; whole colours are GmColor's.
float SrgbToLinear(float c);
float LinearToSrgb(float c);
float SrgbByteToLinear(u8 c);
u8 LinearToSrgbByte(float c);
