/*
 * Shows a list of choices as buttons in a dialog and reports the user's choice through a callback.
 * Items are added first, then Show builds the buttons and starts a command that runs
 * CloseIfAnswered in each frame. A click only records the choice; the command later closes the
 * dialog and calls Answer. If the dialog cannot be built, Show answers at once with kCancelled.
 */
#include "game/menus/pop_up.h"

#include "control/button.h"
#include "control/lists/grid.h"
#include "control/lookup.h"
#include "control/style/style_sheet.h"
#include "core/commands/frame_moments.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_frame.h"

// clang-format off
MW_CLASS_TABLE(CGamePopUp) = {
    .ClassId = 0x030B2000,
    .Members = {
        METHOD(OnSelect, "Index"),
        ACTION(OnCancel),
    },
};
// clang-format on

CGamePopUp::CGamePopUp(CGameDialogs& dialogs, FAnswer onAnswer)
    : m_Dialogs(&dialogs), m_OnAnswer(std::move(onAnswer)),
      m_CloseCommand(new CMwCmdFastCall(MwBind<&CGamePopUp::CloseIfAnswered>(*this)))
{
    m_CloseCommand->SelectBuffer(kMomentInputRouting);
}

CGamePopUp::~CGamePopUp()
{
    // The command is bound to this object, so it must stop before the object goes. Destruction
    // closes the dialog without calling the callback.
    m_CloseCommand->Stop();
    Close();
}

void CGamePopUp::AddItem(const CFastStringInt& text, u32 id, bool isDisabled)
{
    m_Items.push_back({ id, text, isDisabled });
}

bool CGamePopUp::Show()
{
    constexpr u32 kItemsPerColumn = 10;
    CGameMenuFrame* const frame = m_Dialogs->FindDialogFrame("FrameDialogPopUp");
    CControlStyleSheet* const styles = frame ? frame->GetStyleSheet() : nullptr;
    CControlStyle* const style = styles ? styles->GetStyleById(CMwId("CardButtonSmallWide")) : nullptr;
    // The callback runs before Show returns false, so the caller must not report the failure a
    // second time.
    if (!style) return Answer(), false;
    BindControlMember(FindControlByName(frame, "ButtonCancel"), this, "OnCancel");
    SetControlVisible(FindControlByName(frame, "ButtonPrev"), false);
    SetControlVisible(FindControlByName(frame, "ButtonNext"), false);
    SetControlText(FindControlByName(frame, "LabelMessage"), m_Message);
    auto* const grid = FindNamed<CControlGrid>(frame, "GridContainer");
    // The frame is found by name and may still hold buttons from an earlier use.
    if (grid) grid->RemoveAllControls();
    for (u32 i = 0; grid && i < m_Items.size(); ++i) {
        const CMwNodRef<CControlButton> button = CreateControl<CControlButton>();
        button->Id = CMwId::FromNumber(i);
        button->SetStyle(style);
        button->SetText(m_Items[i].Text);
        button->SetReadOnly(m_Items[i].IsDisabled);
        const auto select = [](void* popUp, u32 index) { static_cast<CGamePopUp*>(popUp)->OnSelect(s32(index)); };
        button->AddUserCallCommand(kCommandAction, this, select, i);
        // Fills columns from top to bottom: item 23 goes to column 2, row 3.
        grid->AddControl(*button, { float(i / kItemsPerColumn), float(i % kItemsPerColumn), 0 });
        m_Buttons.push_back(button);
    }
    // Must be set before the command starts, because CloseIfAnswered reads through it.
    m_DialogAnswer = m_Dialogs->ShowDialogFrame(*frame, 1);
    m_CloseCommand->Start();
    CGameDialogs::FitDialogFrame(*frame);
    return true;
}

// Called in each frame while the dialog is open. Closes it when the user has pressed one of its buttons, or when other
// code has ended it. The buttons must not go earlier, because they still deal with the click.
void CGamePopUp::CloseIfAnswered()
{
    if (!m_Selected && *m_DialogAnswer == EDialogAnswer::None) return;
    // The callback may drop the last reference to this object, so it is held until the end.
    const auto held = Hold(this);
    m_CloseCommand->Stop();
    Close();
    Answer();
}

// If another dialog has taken the place of this one, that dialog stays.
void CGamePopUp::Close()
{
    // The exchange empties m_Buttons first, so a second Close, as from the destructor, finds
    // nothing to remove. A button has no parent if the grid was cleared in the meantime.
    for (const CMwNodRef<CControlButton>& button : std::exchange(m_Buttons, {}))
        if (CControlContainer* grid = button->GetParent()) grid->RemoveControl(*button);
    m_Dialogs->CloseDialog(m_DialogAnswer);
}

void CGamePopUp::Answer()
{
    // Held here too, because Show calls this method directly.
    const auto held = Hold(this);
    const size_t index = size_t(m_Selected.value_or(kCancelled));
    if (!m_OnAnswer) return;
    // A negative index becomes a huge size_t, so one comparison sorts out everything that is not
    // an item.
    index < m_Items.size() ? m_OnAnswer(s32(index), m_Items[index].Id) : m_OnAnswer(kCancelled, 0);
}
