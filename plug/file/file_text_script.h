#pragma once

#include "plug/file/file_text.h"

// The source of a script, and where its editor left off. Only the text is saved.
class CPlugFileTextScript : public CPlugFileText {
    MW_CLASS(CPlugFileTextScript, CPlugFileText)

    u32 CursorLine = 0, CursorColumn = 0; // from 1; 0 if no editor has opened it
    CFastStringInt LastShownFileName;     // the file that the editor showed last: this one or an included one
};
