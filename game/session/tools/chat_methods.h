#pragma once

#include "game/session/tools/method.h"

std::span<const SToolMethod> GetChatMethods(); // chat lines of tools, and the manual routing of the chat
std::span<const SToolMethod> GetPageMethods(); // notices and pages on the players' screens: page_methods.cpp
