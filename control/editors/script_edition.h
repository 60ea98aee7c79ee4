#pragma once

#include "control/base.h"
#include "control/text/text_edition.h"

// Editions for scripts and for what they log. They fill their control, and use the font of its style.
std::unique_ptr<CControlTextEdition> NewScriptEdition(CControlBase& control, CControlTextEdition::SParams params);
void FitScriptEdition(CControlBase& control, CControlTextEdition& edition);
