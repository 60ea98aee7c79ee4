#pragma once

#include "core/text/text.h"

// Texts that other players have typed are changed here, so that they cannot affect the text around them.

// Turns line ends into spaces, so that a text cannot look as if another player's line began in it.
void MakeOneLine(CFastStringInt& text);
// Closes each "$<" that is still open in a text, and leaves out each "$>" that closes none. If the text is put between
// "$<" and "$>", its styles then end with it.
CFastStringInt BalanceStyleBrackets(std::u16string_view text);
// Like BalanceStyleBrackets, but also ends an open link, so that no link goes on after the text, wherever the text
// stands. The text's colours and other styles may go on.
CFastStringInt CloseLinks(std::u16string_view text);
// Makes a text safe for the pages of scripts, which insert it as it is. Characters that have a meaning there become
// others that look alike, and links are closed. With `hasLines`, line ends stay.
void MakeSafeForPages(CFastStringInt& text, bool hasLines = false);
// Makes a path safe for the pages of scripts. The backslashes between its folders stay, because scripts compare it with
// names that they know.
CFastStringInt MakePathSafeForPages(CFastStringInt path);
