#pragma once

#include "core/text/text.h"

#include <memory>

class CScene2d;

// Shows a page over the picture of a clip, for as long as the returned object is held. The page's scripts see the
// running game, if there is one.
std::shared_ptr<void> ShowPageOverClip(const CFastStringInt& url, CScene2d& scene);
