#include "control/editors/script_edition.h"

#include "control/style/style.h"

std::unique_ptr<CControlTextEdition> NewScriptEdition(CControlBase& control, CControlTextEdition::SParams params)
{
    const SControlTextLook look = control.GetStyleOrDefault().GetTextLook(ETextMode::Editable);
    params.MaxLineFeeds = 0;
    params.Font = look.Font;
    params.Size = { look.Height, look.RatioXY };
    params.Wrap = CControlTextEdition::EWrap::Anywhere;
    params.IsDynamic = control.IsDynamic;
    auto edition = std::make_unique<CControlTextEdition>(std::move(params));
    FitScriptEdition(control, *edition);
    return edition;
}

void FitScriptEdition(CControlBase& control, CControlTextEdition& edition)
{
    // ComputeBox is called only because it sets Box if the control has no size yet. The box that it returns is not
    // used, because it is empty for hidden controls.
    control.ComputeBox();
    const float rowHeight = control.GetStyleOrDefault().GetTextLook(ETextMode::Editable).Height;
    edition.SetMaxVisibleRows(CControlTextEdition::CountFittingRows(control.Box, rowHeight));
    edition.SetArea(control.Box);
}
