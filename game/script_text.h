#pragma once

#include "core/text/text.h"

struct SScriptSource;

// For whoever compiles scripts that include others: by their names below "Scripts\".
bool FindScriptText(const CFastStringInt& name, SScriptSource* source);
