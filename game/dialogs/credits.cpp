/*
 * Plays the credits in a dialog with their own music. The menu action starts a task, whose routine
 * loads the text in the player's language, opens the dialog and then checks once per frame whether
 * the credits have ended or an answer has come. Music and dialog are tied to local objects, so
 * leaving the routine undoes both.
 */
#include "game/application/content/credits.h"
#include "control/panels/credit.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/task.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "game/resources.h"
#include "plug/file/file_text.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/config/config.h"

namespace {

// Shows the credits until they end or the player closes them.
class CCredits : public CGameMenusPart {
    MW_PART(CCredits, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

private:
    void DialogCredits_NonBlocking()
    {
        // Running the action again while the credits are on does nothing.
        if (m_Task.IsIdle()) m_Task.Start(DialogCredits(&Menus));
    }
    static CMwRoutine DialogCredits(CMwNodRef<CGameCtnMenus> menus);

    CGameTask m_Task;
};

MW_PART_TABLE(CCredits, MenusPart<CCredits>) = { 0x21C, { ACTION(DialogCredits_NonBlocking) } };

// Plays the music of the credits instead of that of the menus, for as long as this object exists.
class CCreditsMusic {
public:
    explicit CCreditsMusic(CGameCtnApp* app) : m_App(app)
    {
        const CMwNodRef<CPlugFileSnd> file = app && app->Resources ? app->Resources->LoadCreditsMusic() : nullptr;
        // Without a file the music of the menus plays on. `m_Music` stays null, which tells the
        // destructor that there is nothing to restore.
        if (!file) return;
        m_Music = new CPlugMusic;
        m_Music->PlugFile = file;
        app->Sounds->PlayMusicResource(m_Music.Get());
    }
    CCreditsMusic(const CCreditsMusic&) = delete;
    ~CCreditsMusic()
    {
        if (m_App && m_Music) m_App->Sounds->PlayMenuMusic(CGameMenuSounds::Menus, true);
    }

private:
    const CMwNodLink<CGameCtnApp> m_App;
    CMwNodRef<CPlugMusic> m_Music;
};

CMwRoutine CCredits::DialogCredits(CMwNodRef<CGameCtnMenus> menus)
{
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogCredits");
    const CMwNodRef<CControlCredit> credits = FindNamed<CControlCredit>(frame, "Credits");
    if (credits) {
        const CSystemConfig* const config = menus->App ? menus->App->Config.Get() : nullptr;
        const CMwNodRef<CPlugFileText> text = LoadCreditsText(config ? config->Language : "");
        // Leaves before the music and the dialog are touched, so a missing or unreadable text
        // changes nothing on the screen.
        if (!text || !credits->LoadFromText(*text)) co_return;
        credits->Rewind();
        credits->Start();
    }
    const CCreditsMusic music(menus->App.Get());
    BindMenuControls(*menus, frame, { { "ButtonCancel", "Dialog_OnCancel" } });
    // Declared after `music`, so it is destroyed first: the dialog goes before the menu music
    // returns. If the screen has no "Credits" control, the dialog stays until it gets an answer.
    const CShownMenuDialog dialog(*menus, menus->ShowDialog(frame));
    FocusControlOrCardContent(FindControlByName(frame, "ButtonCancel"));
    while (dialog.GetAnswer() == CDialogLayer::kNoAnswer && !(credits && credits->IsFinished)) co_await NextFrame();
}

} // namespace
