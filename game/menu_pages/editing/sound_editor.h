#pragma once

#include "game/application/task.h"
#include "game/menus/menus_part.h"
#include "system/fid.h"

class CAudioPort;
class CAudioSound;
class CControlContainer;
class CControlGrid;
class CPlugSound;

// Tunes the sounds of a running game: lists those that are in use, shows the values of one of them, and plays it. The
// controls are created from lists of member names.
class CSoundEditor : public CGameMenusPart {
    MW_PART(CSoundEditor, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    ~CSoundEditor() override;

    void EditSoundInit();
    void EditSoundClose(); // closes the dialog, and saves the values if SoundParams.xml exists
    void EditSoundSolo();  // mutes all sounds except the preview of the shown one, or unmutes them
    void EditSoundOnLineSelected();
    const CFastBuffer<CMwNodRef<CSystemFid>>& GetSoundsToEdit() const { return SoundsToEdit; }

private:
    CMwRoutine StopPreviewAtDialogEnd(CGameCtnMenus::CAnswer answer);
    void StopPreview();
    void AddSoundListAndButtons(CControlGrid& grid);
    void ShowSound(CPlugSound* sound);

    CFastBuffer<CMwNodRef<CSystemFid>> SoundsToEdit;
    CMwNodLink<CAudioPort> m_Port;
    CMwNodLink<CAudioSound> m_Preview;
    CMwNodLink<CControlGrid> m_ListAndValuesGrid;
    CGameTask m_StopPreviewTask;
};
