#pragma once

#include "core/engine.h"

#include <cstdio>

// The engines of the program, in the order in which they need each other.
std::unique_ptr<CMwEngineMain> StartEngines();

// The program from its arguments to its exit code.
int ImporterMain(std::span<const char* const> arguments, std::FILE* output);
