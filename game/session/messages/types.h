#pragma once

#include "net/form/session_config.h"

// All messages that travel in a game.
std::span<const SNetFormType> GetGameFormTypes();
