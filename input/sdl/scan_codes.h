#pragma once

#include "input/keys.h"

#include <SDL2/SDL_scancode.h>

constexpr u32 kNoKey = 0xFFFFFFFF;
SDL_Scancode ScanCodeOfKey(u32 key); // returns SDL_SCANCODE_UNKNOWN for a few rare keys and for mouse buttons
u32 KeyOfScanCode(SDL_Scancode code);
