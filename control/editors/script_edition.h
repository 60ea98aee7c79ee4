#pragma once

#include "control/base.h"
#include "control/text/text_edition.h"

// Scripts and what they log fill their control, in the style's font.
std::unique_ptr<CControlTextEdition> NewScriptEdition(CControlBase& control, CControlTextEdition::SParams params);
void FitScriptEdition(CControlBase& control, CControlTextEdition& edition);
