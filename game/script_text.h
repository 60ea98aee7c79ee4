#pragma once

#include "core/text/text.h"

struct SScriptSource;

// Finds the script `name` below "Scripts\", which another script includes or extends. Returns false if there is none,
// or if `name` does not end with ".Script.txt".
bool FindScriptText(const CFastStringInt& name, SScriptSource* source);
