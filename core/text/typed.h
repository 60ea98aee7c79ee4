#pragma once

#include "core/text/text.h"

// What other people have typed is text, wherever it goes.

// Nobody else's line begins in it: line ends become spaces.
void MakeOneLine(CFastStringInt& text);
// Put between "$<" and "$>" it changes nothing after them.
CFastStringInt CloseStyles(std::u16string_view text);
// The same of its links alone, wherever it is put: looks go on.
CFastStringInt CloseLinks(std::u16string_view text);
// Scripts put it into their pages as it is. Letters that would mean something there become those that look alike, and
// no link goes on after it. Where it may have several lines, these stay.
void FitIntoPages(CFastStringInt& text, bool hasLines = false);
// A path in it keeps its folders: scripts compare it with names that they know.
CFastStringInt FitPathIntoPages(CFastStringInt path);
