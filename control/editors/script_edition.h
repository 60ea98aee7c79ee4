#pragma once

#include "control/base.h"
#include "control/text/text_edition.h"

// Make and resize the CControlTextEdition in which a control shows a script or what scripts have logged. The edition
// fills the control, and uses the font of the control's style.
std::unique_ptr<CControlTextEdition> NewScriptEdition(CControlBase& control, CControlTextEdition::SParams params);
void FitScriptEdition(CControlBase& control, CControlTextEdition& edition);
