#pragma once

#include "core/engine.h"

#include <cstdio>

// Starts the engines of the program, in the order in which they need each other.
std::unique_ptr<CMwEngineMain> StartEngines();

// Runs the program, and returns its exit code. `arguments` begin behind the name of the program.
int ImporterMain(std::span<const char* const> arguments, std::FILE* output);
