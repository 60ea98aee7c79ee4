#pragma once

#include "core/text/text.h"

// What other people have typed is text, wherever it goes.

// Nobody else's line begins in it: line ends become spaces.
void MakeOneLine(CFastStringInt& text);
// Scripts put it into their pages as it is. Letters that would mean something there become those that look alike.
void FitIntoPages(CFastStringInt& text);
