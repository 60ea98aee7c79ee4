#pragma once

#include "core/text/text.h"

#include <memory>

class CScene2d;

// Lays a page from the net over what a clip shows, for as long as the result is held. Its scripts see the game
// that runs, if there is one.
std::shared_ptr<void> ShowClipPage(const CFastStringInt& url, CScene2d& scene);
