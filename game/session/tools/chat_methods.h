#pragma once

#include "game/session/tools/method.h"

std::span<const SToolMethod> GetChatMethods(); // what tools write to players, and who decides what these read
std::span<const SToolMethod> GetPageMethods(); // notices and pages on the players' screens: page_methods.cpp
