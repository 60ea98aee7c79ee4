#pragma once

#include "game/editors/editor.h"

class CGameEditorAnim;

// Tasks in which CGameEditorAnim asks its user something, while the editor itself pauses. Each returns why the editor
// ends, or Running if it goes on.
struct SAnimTasks {
    using FEditor = CMwNodRef<CGameEditorAnim>;
    using FEnd = CMwRoutineOf<EEditorStatus>;

    static FEnd ReturnToMenu(FEditor editor);
    static FEnd ReturnToMap(FEditor editor);
    static FEnd OpenModel(FEditor editor);
    static FEnd OpenAnimations(FEditor editor);
    static FEnd SaveAnimationsAs(FEditor editor);
    static FEnd ImportMotionIntoClip(FEditor editor);
    static FEnd RemoveSpot(FEditor editor);
    static FEnd MakeSpotSingleClip(FEditor editor);
    static FEnd ConcatClips(FEditor editor);
    static FEnd OpenItem(FEditor editor);
    static FEnd SaveItem(FEditor editor);

private:
    static CMwRoutineOf<bool> AskIfSure(FEditor editor, const char16_t* question);
    static CMwRoutineOf<bool> ConfirmDiscardAnimations(FEditor editor); // asks whether unsaved changes may be lost
    static CMwRoutineOf<CMwNodRef<CSystemFid>> ChooseFile(FEditor editor, s32 kind, u32 classId, const char16_t* title,
                                                          const char16_t* name);
    static CMwRoutineOf<bool> Save(FEditor editor, CMwNodRef<CSystemFid> file, CMwNodRef<CMwNod> nod);
};
