#pragma once

#include "plug/file/file_text.h"

// The source of a script, and where its editor left off. Only the text is saved.
class CPlugFileTextScript : public CPlugFileText {
    MW_CLASS(CPlugFileTextScript, CPlugFileText)

    u32 CursorLine = 0, SelectionLength = 0;
    CFastStringInt LastSelectedFileName; // of a main script: itself or one that it includes
};
