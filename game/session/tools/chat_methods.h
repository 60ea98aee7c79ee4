#pragma once

#include "game/session/tools/method.h"

// methods by which tools read and write the chat, and decide who gets the lines of players
std::span<const SToolMethod> GetChatMethods();
std::span<const SToolMethod> GetPageMethods(); // notices and pages on the players' screens: page_methods.cpp
