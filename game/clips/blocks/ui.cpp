/*
 * Keeps one interface control in the 2D scene of the clip. A new control, an attachment and an
 * installation all lead to ShowAnew, which takes the control away before it adds it, so repeated
 * calls do not add it twice. Switching the block on or off changes just its visibility.
 */
#include "game/clips/blocks/ui.h"

#include "control/base.h"
#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockUi) = {
    .ClassId = 0x0307D000,
    .Factory = MwNew<CGameCtnMediaBlockUi>,
    .Members = {
        NODE(UserInterface, CControlBase, SET(SetUserInterface)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadWithInterface(archive))},
        {0x001, kSaved, STORES(it.StartTime, it.EndTime)},
    },
};
// clang-format on

void CGameCtnMediaBlockUi::ReadWithInterface(CClassicArchive& archive)
{
    CMwNodRef<CMwNod> shown;
    DoFields(archive, shown, StartTime, EndTime);
    SetUserInterface(NodAs<CControlBase>(shown.Get()));
}

void CGameCtnMediaBlockUi::SetUserInterface(CControlBase* control)
{
    // This must come before the assignment, because TakeAway reaches the old control through
    // UserInterface.
    TakeAway();
    UserInterface = control;
    ShowAnew();
}

void CGameCtnMediaBlockUi::TakeAway()
{
    if (!UserInterface) return;
    if (UserInterface->Scene)
        UserInterface->RemoveFromScene();
    else
        UserInterface->Clean();
}

void CGameCtnMediaBlockUi::ShowAnew()
{
    TakeAway();
    // Without a 2D scene the control stays held but unshown until a later OnAttach or OnInstall.
    if (!UserInterface || !GetContext() || !GetContext()->Scene2d) return;
    UserInterface->Draw();
    GetContext()->Scene2d->AddObject(*UserInterface);
    // The block may be active already, so its present state decides, not the next switch.
    SetVisible(GetIsActive());
}

void CGameCtnMediaBlockUi::OnUninstall()
{
    if (UserInterface) UserInterface->Clean();
}

void CGameCtnMediaBlockUi::SetVisible(bool isVisible)
{
    if (UserInterface) UserInterface->SetIsVisible(isVisible);
}
