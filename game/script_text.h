#pragma once

#include "core/text/text.h"

struct SScriptSource;

// Finds a script that another one includes or extends, by its name below "Scripts\". Returns false if there is none, or
// if the name does not end with ".Script.txt".
bool FindScriptText(const CFastStringInt& name, SScriptSource* source);
