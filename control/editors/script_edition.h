#pragma once

#include "control/base.h"
#include "control/text/text_edition.h"

// Editions for scripts and for their logs. An edition fills its control, and uses the font of the control's style.
std::unique_ptr<CControlTextEdition> NewScriptEdition(CControlBase& control, CControlTextEdition::SParams params);
void FitScriptEdition(CControlBase& control, CControlTextEdition& edition);
