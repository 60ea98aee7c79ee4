#pragma once

#include "game/menus/dialog_answers.h"
#include "game/menus/menus_part.h"
#include "game/menus/system_overlay.h"
#include "game/session/downloads/update_run.h"

// Shows how far an update of the game's files is, with a page to look at meanwhile. Without the menu frame the update
// goes on unseen.
class CFilesUpdateDialog : public CGameMenusPart, public CGameUpdatePage {
    MW_PART(CFilesUpdateDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    ~CFilesUpdateDialog() override;

    void RegisterAsUpdatePage() { g_UpdatePage = this; } // shows the updates that begin from now on, except silent ones
    void Show(const CFastStringInt& title, const CFastStringInt& drovalinkUrl) override;
    void SetOverall(float ratio, const CFastStringInt& caption) override;
    void SetCurrent(float ratio, const CFastStringInt& caption) override;
    bool TakeAbort() override;
    void Leave() override;

private:
    CGameMenuFrame* GetFrame() const;
    void ShowProgress(const char* name, float ratio, const CFastStringInt& caption);

    float DialogUpdateFiles_OverallProgress = 0, DialogUpdateFiles_CurrentProgress = 0;
    CGameCtnMenus::CAnswer m_Shown;
    std::optional<CShownDialog> m_MessageHider; // hides the messages of the code that waits for the files
    std::unique_ptr<SGameOverlayPage> m_WebPage;
};
