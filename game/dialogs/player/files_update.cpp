/*
 * Shows an update of the game's files in a menu dialog and lets the updating code ask whether the
 * player wants to abort. Show resets the display and opens the dialog, SetOverall and SetCurrent
 * refresh it, and Leave closes it. The answer of the open dialog is held in m_Shown, which
 * TakeAbort reads and renews.
 */
#include "game/dialogs/player/files_update.h"

#include "game/application/ctn_app.h"
#include "game/application/page_host.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "input/port.h"

#include <algorithm>
#include <cmath>

static constexpr u32 kAborted = 1;

// clang-format off
MW_PART_TABLE(CFilesUpdateDialog, MenusPart<CFilesUpdateDialog>) = { 0x3C8, {
    FIELD(DialogUpdateFiles_OverallProgress, .Max = 1),
    FIELD(DialogUpdateFiles_CurrentProgress, .Max = 1),
    ANSWER(DialogUpdateFiles_Abort, kAborted),
} };
// clang-format on

CFilesUpdateDialog::~CFilesUpdateDialog()
{
    // Another dialog may have registered itself since, and its registration must stay.
    if (g_UpdatePage == this) g_UpdatePage = nullptr;
}

CGameMenuFrame* CFilesUpdateDialog::GetFrame() const { return Menus.FindDialog("FrameFilesUpdate"); }

void CFilesUpdateDialog::Show(const CFastStringInt& title, const CFastStringInt& drovalinkUrl)
{
    SetOverall(0, {});
    SetCurrent(0, {});
    CGameMenuFrame* const frame = GetFrame();
    SetControlText(FindControlByName(frame, "LabelTitle"), title);
    BindMenuControls(Menus, frame,
                     { { "OverallProgress", "DialogUpdateFiles_OverallProgress" },
                       { "CurrentProgress", "DialogUpdateFiles_CurrentProgress" },
                       { "ButtonAbort", "DialogUpdateFiles_Abort" } });
    auto* const root = FindNamed<CControlContainer>(frame, "FrameDrovalinkRoot");
    if (root && Menus.App && !drovalinkUrl.empty())
        m_WebPage = CreateOverlayPage(Menus.App->InputPort.Get(), SGameOverlayHost::EPage::News, *root);
    if (m_WebPage) m_WebPage->Load(drovalinkUrl);
    // Without a frame nothing would stand in for the wait messages, so they are left visible.
    if (frame && Menus.BasicDialogs) m_MessageHider.emplace(*Menus.BasicDialogs, Menus.BasicDialogs->DoWaitMessage({}));
    // Replacing the answer drops an abort that was pressed during an earlier update and not taken.
    m_Shown = Menus.ShowDialog(frame);
}

// The control names are built from the given name: "Overall" leads to LabelOverall,
// LabelOverallProgress and OverallProgress. The ratio must already be within 0 and 1, because it
// is cast to an unsigned number.
void CFilesUpdateDialog::ShowProgress(const char* name, float ratio, const CFastStringInt& caption)
{
    CGameMenuFrame* const frame = GetFrame();
    const std::string label = std::string("Label") + name;
    SetControlText(FindControlByName(frame, label), caption);
    // The cast cuts off the fraction, so 0.999 shows as 99% and 100% appears at 1.
    SetControlText(FindControlByName(frame, label + "Progress"), Widen(std::to_string(u32(ratio * 100)) + '%'));
    RefreshControl(FindControlByName(frame, std::string(name) + "Progress"));
    if (m_WebPage) m_WebPage->Update();
}

// NaN passes through std::clamp unchanged, so it is caught first and becomes 0, as infinity does.
// A ratio of 1.5 becomes 1.
static float KeepRatio(float ratio) { return std::isfinite(ratio) ? std::clamp(ratio, 0.f, 1.f) : 0; }

void CFilesUpdateDialog::SetOverall(float ratio, const CFastStringInt& caption)
{
    DialogUpdateFiles_OverallProgress = KeepRatio(ratio);
    ShowProgress("Overall", DialogUpdateFiles_OverallProgress, caption);
}

void CFilesUpdateDialog::SetCurrent(float ratio, const CFastStringInt& caption)
{
    DialogUpdateFiles_CurrentProgress = KeepRatio(ratio);
    ShowProgress("Current", DialogUpdateFiles_CurrentProgress, caption);
}

// Reports one press once, because showing the frame again replaces the answer that held the abort.
bool CFilesUpdateDialog::TakeAbort()
{
    if (!m_Shown || *m_Shown != kAborted) return false;
    m_Shown = Menus.ShowDialog(GetFrame()); // the dialog stays open while the player is asked to confirm the abort
    return true;
}

void CFilesUpdateDialog::Leave()
{
    m_WebPage = nullptr;
    if (m_Shown) Menus.CloseDialog(m_Shown);
    m_Shown = nullptr;
    // Released last, so that the hidden wait messages come back after the update dialog has
    // closed.
    m_MessageHider.reset();
}
